import type { HomeBlockKey } from '@contract/keys'
import type { HomeBlock, Id, UserBook } from '@contract/records'

/** The blocks of the home screen. The date is none: it only has its switch among them. */
export type BlockKey = Exclude<HomeBlockKey, 'date'>
export type Block = HomeBlock & { key: BlockKey }

const blockKeys: readonly BlockKey[] = ['continue', 'goals', 'stamps', 'recap', 'buddy', 'readalong']

export const defaultHomeBlocks: readonly Block[] = blockKeys.map(key => ({ key, visible: true }))

type SavedBlocks = readonly { key: string, visible?: boolean }[] | null | undefined

/** The reader's order, with the blocks that have come since. */
export function normalizeHomeBlocks(saved: SavedBlocks): Block[] {
  const blocks: Block[] = []
  for (const { key, visible } of saved ?? []) {
    const knownKey = blockKeys.find(blockKey => blockKey === key)
    const isDuplicate = blocks.some(block => block.key === knownKey)
    if (knownKey && !isDuplicate) blocks.push({ key: knownKey, visible: visible !== false })
  }
  for (const key of blockKeys) {
    if (blocks.some(block => block.key === key)) continue
    // The recap looks back on the week that the stamps show.
    const index = key === 'recap' ? blocks.findIndex(block => block.key === 'stamps') + 1 : blocks.length
    blocks.splice(index, 0, { key, visible: true })
  }
  return blocks
}

export const isDateBlockVisible = (saved: SavedBlocks): boolean =>
  !saved?.some(block => block.key === 'date' && block.visible === false)

/** The books on the home screen: the chosen ones, else the one that suggests itself. */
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
