/**
 * Lets optimistic patches of one record overlap. An answer never undoes a newer change, and a failed patch
 * takes back only what no later one has touched; when all fail, the record is what it was before the first.
 */
export class OptimisticSequencer<Fields extends object> {
  private lastId = 0
  /** The last patch of each key that still counts. */
  private readonly lastPatchIds = new Map<keyof Fields, number>()
  /** The unsettled patches of each key, oldest first, with what each replaced. */
  private readonly pending = new Map<keyof Fields, Map<number, Partial<Fields>>>()

  /** Registers a patch and keeps what it replaces. */
  begin(current: Fields, patch: Partial<Fields>): { id: number, before: Partial<Fields> } {
    const id = ++this.lastId
    const before: Partial<Fields> = {}
    for (const key of keysOf(patch)) {
      before[key] = current[key]
      this.lastPatchIds.set(key, id)
      this.pending.set(key, (this.pending.get(key) ?? new Map()).set(id, before))
    }
    return { id, before }
  }

  /** Whether a change of this setting still waits for its answer. */
  isPending(key: keyof Fields) {
    return this.pending.has(key)
  }

  /** The settings as the server knows them, without the changes that still wait for their answers. */
  settled(current: Fields): Fields {
    const settled = { ...current }
    for (const [key, patches] of this.pending) {
      const [oldest] = patches.values()
      if (oldest) Object.assign(settled, { [key]: oldest[key] })
    }
    return settled
  }

  /** The settings after they were loaded anew: what is being changed stays as it is, and falls back on what is new. */
  refresh(current: Fields, loaded: Fields): Fields {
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
  resolve(id: number, current: Fields, answer: Partial<Fields>): Fields {
    this.settle(id)
    const next = { ...current }
    for (const key of keysOf(answer)) {
      if (this.lastPatchOf(key) > id || this.pending.has(key)) continue
      Object.assign(next, { [key]: answer[key] })
      this.lastPatchIds.set(key, id)
    }
    return next
  }

  /** The settings after the patch has failed. */
  reject(id: number, current: Fields, before: Partial<Fields>): Fields {
    this.settle(id)
    const next = { ...current }
    for (const key of keysOf(before)) {
      const pendingPatches = [...this.pending.get(key) ?? []]
      if (this.lastPatchOf(key) === id) {
        Object.assign(next, { [key]: before[key] })
        this.lastPatchIds.set(key, pendingPatches.at(-1)?.[0] ?? id)
      } else {
        // The next patch replaced a value that never came to be: it falls back to the one before.
        const beforeNext = pendingPatches.find(([pendingId]) => pendingId > id)?.[1]
        if (beforeNext) beforeNext[key] = before[key]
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

  private lastPatchOf(key: keyof Fields) {
    return this.lastPatchIds.get(key) ?? 0
  }
}

const keysOf = <T extends object>(record: T) => Object.keys(record) as (keyof T)[]
