import { localePlugin } from '@/app/localePlugin'
import { loadFallbackTexts } from '@/i18n'
import { useAuthStore } from '@/stores/auth'

export async function locale() {
  await loadFallbackTexts()
  const auth = useAuthStore()
  localePlugin(() => auth.settings?.locale)
}
