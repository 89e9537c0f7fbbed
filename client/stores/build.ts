/*
 * Tells whether the server uses the same contract number as the page. The store's load fetches the
 * server's version, passes it to contractCheck and publishes the result. It sets loaded last,
 * which separates the initial unknown from one that a finished load has produced.
 */
import { defineStore } from 'pinia'
import { ref } from 'vue'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/logErrors'
import type { BuildInfo } from '@/core/runtimeConfig'

export interface VersionInfo {
  contract: number
}

export type BuildCheck =
  | { state: 'ok' | 'unknown' }
  | { state: 'older' | 'newer', server: number, page: number }

/** Compares the API versions of the server and the page. */
export function contractCheck(build: Pick<BuildInfo, 'expectedContract'>, version: Partial<VersionInfo> | null): BuildCheck {
  const server = version?.contract
  const page = build.expectedContract
  // A string such as '1' also ends here, since the comparison below needs two numbers.
  if (typeof server !== 'number') return { state: 'unknown' }
  if (server === page) return { state: 'ok' }
  return { state: server < page ? 'older' : 'newer', server, page }
}

export const useBuildStore = defineStore('build', () => {
  const server = ref<VersionInfo | null>(null)
  const check = ref<BuildCheck>({ state: 'unknown' })
  const loaded = ref(false)

  async function load(build: BuildInfo) {
    server.value = await call('GET /version', { survivesSignOut: true }).catch(ignoreApiError) ?? null
    check.value = contractCheck(build, server.value)
    loaded.value = true
  }

  return { server, check, loaded, load }
})
