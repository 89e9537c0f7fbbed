/** Random numbers that are the same in every run, so that screenshots of the demo can be compared. */
export class SeededRandom {
  private state = 2_166_136_261

  constructor(name: string) {
    for (const letter of name) this.state = Math.imul(this.state ^ letter.charCodeAt(0), 16_777_619)
  }

  /** Returns a number from 0 up to, but not including, 1. */
  next(): number {
    this.state = this.state + 0x6D2B79F5 | 0
    let mixed = Math.imul(this.state ^ this.state >>> 15, 1 | this.state)
    mixed = mixed + Math.imul(mixed ^ mixed >>> 7, 61 | mixed) ^ mixed
    return ((mixed ^ mixed >>> 14) >>> 0) / 4_294_967_296
  }

  between(from: number, to: number): number {
    return from + this.next() * (to - from)
  }

  integer(from: number, to: number): number {
    return Math.floor(this.between(from, to + 1))
  }

  happens(probability: number): boolean {
    return this.next() < probability
  }
}
