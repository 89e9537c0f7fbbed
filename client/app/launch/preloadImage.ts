/** Preloaded images are never released, so that the browser keeps them decoded. */
const images = new Map<string, HTMLImageElement>()

/** Loads and decodes an image before it is shown. Never rejects. */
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
