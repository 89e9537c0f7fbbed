import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import type { RuntimeConfig } from '../../client/core/runtimeConfig.ts'
import { defaultLocale, localeList } from '../../client/i18n/locales.ts'
import { contractNumber } from '../../contract/records/values.ts'

/**
 * Creates the runtime configuration. Browsers load the client from the server, so only the phone apps need its address.
 */
export function runtimeConfig(target: RuntimeConfig['public']['build']['target']): RuntimeConfig {
  const isPhoneApp = target === 'native'
  return {
    public: {
      apiBase: isPhoneApp ? originSetting('API_BASE') : '',
      webOrigin: isPhoneApp ? originSetting('WEB_ORIGIN') : '',
      build: {
        target,
        gitCommit: git('rev-parse', '--short', 'HEAD') || 'unknown',
        dirty: git('status', '--porcelain') !== '',
        builtAt: new Date().toISOString(),
        expectedContract: contractNumber,
      },
      i18n: {
        defaultLocale,
        locales: localeList.map(({ code, name }) => ({ code, name })),
        detectBrowserLanguage: false,
      },
    },
    app: { baseURL: '/', buildId: randomUUID(), cdnURL: '' },
  }
}

function originSetting(name: string): string {
  const value = process.env[name]
  if (!value || !URL.canParse(value)) {
    throw new Error(`The phone apps need ${name}, an address such as https://ruvo.example`)
  }
  return new URL(value).origin
}

/** Returns an empty text outside a Git repository, so that a downloaded archive can be built, too. */
function git(...args: string[]): string {
  try {
    return execFileSync('git', args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim()
  } catch {
    return ''
  }
}
