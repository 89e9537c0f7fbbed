/**
 * Lets optimistic patches of one record overlap. A response never overwrites a newer patch, and a failed patch rolls
 * back only fields without a newer one. If all patches fail, the record is as it was before the first.
 */
export class OptimisticSequencer<Fields extends object> {
  private seq = 0
  /** The id of the patch that last determined the value of each key. */
  private readonly stamp = new Map<keyof Fields, number>()
  /** The pending patches of each key, oldest first, with the values that they replaced. */
  private readonly pending = new Map<keyof Fields, Map<number, Partial<Fields>>>()

  /** Registers a patch, and remembers the values that it replaces. */
  begin(current: Fields, patch: Partial<Fields>): { id: number, before: Partial<Fields> } {
    const id = ++this.seq
    const before: Partial<Fields> = {}
    for (const key of keysOf(patch)) {
      before[key] = current[key]
      this.stamp.set(key, id)
      this.pending.set(key, (this.pending.get(key) ?? new Map()).set(id, before))
    }
    return { id, before }
  }

  /** Whether a patch of this key is pending. */
  isPending(key: keyof Fields) {
    return this.pending.has(key)
  }

  /** Returns the record as the server has it, without pending patches. */
  settled(current: Fields): Fields {
    const settled = { ...current }
    for (const [key, patches] of this.pending) {
      const [oldest] = patches.values()
      if (oldest) Object.assign(settled, { [key]: oldest[key] })
    }
    return settled
  }

  /** Returns the reloaded record with the pending patches. If one fails, the newly loaded value is restored. */
  refresh(current: Fields, loaded: Fields): Fields {
    // The record may be an array, which a spread would turn into a plain object.
    if (this.pending.size === 0) return loaded
    const next = { ...loaded }
    for (const [key, patches] of this.pending) {
      next[key] = current[key]
      const [oldest] = patches.values()
      if (oldest) oldest[key] = loaded[key]
    }
    return next
  }

  /** Returns the record after the server has accepted the patch. */
  resolve(id: number, current: Fields, answer: Partial<Fields>): Fields {
    this.settle(id)
    const next = { ...current }
    for (const key of keysOf(answer)) {
      if (this.lastPatchOf(key) > id || this.pending.has(key)) continue
      Object.assign(next, { [key]: answer[key] })
      this.stamp.set(key, id)
    }
    return next
  }

  /** Returns the record after the patch has failed. */
  reject(id: number, current: Fields, before: Partial<Fields>): Fields {
    this.settle(id)
    const next = { ...current }
    for (const key of keysOf(before)) {
      const pendingPatches = [...this.pending.get(key) ?? []]
      const isLastPatch = this.lastPatchOf(key) === id
      if (isLastPatch) {
        Object.assign(next, { [key]: before[key] })
        this.stamp.set(key, pendingPatches.at(-1)?.[0] ?? id)
      } else {
        // The next patch would roll back to this patch's unsaved value. Let it restore the earlier value instead.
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
    return this.stamp.get(key) ?? 0
  }
}

const keysOf = <T extends object>(record: T) => Object.keys(record) as (keyof T)[]
