/**
 * Lets optimistic patches of one record overlap. An answer never undoes a newer change, and a failed patch
 * takes back only what no later one has touched; when all fail, the record is what it was before the first.
 */
export class OptimisticSequencer<Settings extends object> {
  private seq = 0
  /** The last patch of each key that still counts. */
  private readonly stamp = new Map<keyof Settings, number>()
  /** The unsettled patches of each key, oldest first, with what each replaced. */
  private readonly pending = new Map<keyof Settings, Map<number, Partial<Settings>>>()

  /** Registers a patch and keeps what it replaces. */
  begin(current: Settings, patch: Partial<Settings>): { id: number, before: Partial<Settings> } {
    const id = ++this.seq
    const before: Partial<Settings> = {}
    for (const key of keysOf(patch)) {
      before[key] = current[key]
      this.stamp.set(key, id)
      this.pending.set(key, (this.pending.get(key) ?? new Map()).set(id, before))
    }
    return { id, before }
  }

  /** Whether a change of this setting still waits for its answer. */
  isPending(key: keyof Settings) {
    return this.pending.has(key)
  }

  /** The settings as the server knows them, without the changes that still wait for their answers. */
  settled(current: Settings): Settings {
    const known = { ...current }
    for (const [key, patches] of this.pending) {
      const [oldest] = patches.values()
      if (oldest) Object.assign(known, { [key]: oldest[key] })
    }
    return known
  }

  /** The settings after they were loaded anew: what is being changed stays as it is, and falls back on what is new. */
  refresh(current: Settings, loaded: Settings): Settings {
    // A list must stay one, too.
    if (this.pending.size === 0) return loaded
    const next = { ...loaded }
    for (const [key, patches] of this.pending) {
      next[key] = current[key]
      const [oldest] = patches.values()
      if (oldest) oldest[key] = loaded[key]
    }
    return next
  }

  /** The settings after the server has answered the patch. */
  resolve(id: number, current: Settings, answer: Partial<Settings>): Settings {
    this.settle(id)
    const next = { ...current }
    for (const key of keysOf(answer)) {
      if (this.lastPatchOf(key) > id || this.pending.has(key)) continue
      Object.assign(next, { [key]: answer[key] })
      this.stamp.set(key, id)
    }
    return next
  }

  /** The settings after the patch has failed. */
  reject(id: number, current: Settings, before: Partial<Settings>): Settings {
    this.settle(id)
    const next = { ...current }
    for (const key of keysOf(before)) {
      const others = [...this.pending.get(key) ?? []]
      if (this.lastPatchOf(key) === id) {
        Object.assign(next, { [key]: before[key] })
        this.stamp.set(key, others.at(-1)?.[0] ?? id)
      } else {
        // The next patch replaced a value that never came to be: it falls back to the one before.
        const follower = others.find(([other]) => other > id)?.[1]
        if (follower) follower[key] = before[key]
      }
    }
    return next
  }

  private settle(id: number) {
    for (const [key, patches] of this.pending) {
      patches.delete(id)
      if (patches.size === 0) this.pending.delete(key)
    }
  }

  private lastPatchOf(key: keyof Settings) {
    return this.stamp.get(key) ?? 0
  }
}

const keysOf = <T extends object>(record: T) => Object.keys(record) as (keyof T)[]
