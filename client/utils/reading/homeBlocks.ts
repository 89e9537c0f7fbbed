import type { HomeBlockKey } from '@contract/keys'
import type { HomeBlock, Id, UserBook } from '@contract/records'

/** A block of the home screen. The date isn't one, although its visibility is stored with the blocks. */
export type BlockKey = Exclude<HomeBlockKey, 'date'>
export type Block = HomeBlock & { key: BlockKey }

const blockKeys: readonly BlockKey[] = ['continue', 'goals', 'stamps', 'recap', 'buddy', 'readalong']

export const defaultHomeBlocks: readonly Block[] = blockKeys.map(key => ({ key, visible: true }))

type SavedBlocks = readonly { key: string, visible?: boolean }[] | null | undefined

/** Returns the blocks in the reader's order, including those that the app has added since. */
export function normalizeHomeBlocks(saved: SavedBlocks): Block[] {
  const blocks: Block[] = []
  for (const { key, visible } of saved ?? []) {
    const knownKey = blockKeys.find(blockKey => blockKey === key)
    const isDuplicate = blocks.some(block => block.key === knownKey)
    if (knownKey && !isDuplicate) blocks.push({ key: knownKey, visible: visible !== false })
  }
  for (const key of blockKeys) {
    if (blocks.some(block => block.key === key)) continue
    // The recap belongs below the stamps, since both are about the current week.
    const indexBelowStamps = blocks.findIndex(block => block.key === 'stamps') + 1
    const index = key === 'recap' ? indexBelowStamps : blocks.length
    blocks.splice(index, 0, { key, visible: true })
  }
  return blocks
}

export const isDateBlockVisible = (saved: SavedBlocks): boolean =>
  !saved?.some(block => block.key === 'date' && block.visible === false)

/** Returns the books for the home screen: those that the reader has chosen, or else a suggested one. */
export function homePickBooks(reading: readonly UserBook[], chosen: readonly Id[], automatic: Id | null): UserBook[] {
  const find = (id: Id | null) => reading.find(book => book.id === id)
  const chosenBooks = chosen.flatMap(id => find(id) ?? [])
  if (chosenBooks.length) return chosenBooks
  const suggestedBook = find(automatic) ?? reading[0]
  return suggestedBook ? [suggestedBook] : []
}

const maxHomeBooks = 2

export function toggleHomePick(picked: readonly Id[], id: Id): readonly Id[] {
  if (picked.includes(id)) return picked.filter(other => other !== id)
  return picked.length < maxHomeBooks ? [...picked, id] : picked
}
