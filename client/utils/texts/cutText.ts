/** At most so many UTF-16 units, as the server counts them, without cutting an emoji or a letter from its accent. */
export function cutText(text: string, most: number): string {
  let end = 0
  for (const { index, segment } of new Intl.Segmenter().segment(text)) {
    if (index + segment.length > most) break
    end = index + segment.length
  }
  return text.slice(0, end)
}
