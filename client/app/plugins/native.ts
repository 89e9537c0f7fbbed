import { setWebOrigin } from '@/core/platform'
import { runtimeConfig } from '@/core/runtimeConfig'

/** The phone shell's services. */
export function native() {
  setWebOrigin(runtimeConfig().public.webOrigin)
}
