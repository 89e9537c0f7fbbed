import { localePlugin } from '@/app/localePlugin'
import { loadFallbackTexts } from '@/i18n'

export async function locale() {
  await loadFallbackTexts()
  localePlugin(() => null)
}
