/** Held for good, so that the browser keeps them ready. */
const images = new Map<string, HTMLImageElement>()

/** Gets a picture ready before it is shown. Never fails. */
export async function preloadImage(url: string) {
  let image = images.get(url)
  if (!image) {
    image = new Image()
    image.fetchPriority = 'high'
    image.src = url
    images.set(url, image)
  }
  await image.decode().catch(() => {})
}
