/** What the build writes into the start page. */
export interface RuntimeConfig {
  public: {
    /** Origin of the API; empty for the page's own. */
    apiBase: string
    /** Origin of the web site, for links that leave a phone. */
    webOrigin: string
    build: BuildInfo
    i18n: {
      defaultLocale: string
      locales: { code: string, name: string }[]
      detectBrowserLanguage: boolean
    }
  }
  app: { baseURL: string, buildId: string, cdnURL: string }
}

export interface BuildInfo {
  target: 'web' | 'native'
  gitCommit: string
  dirty: boolean
  builtAt: string
  /** The number of the API contract that this client speaks. */
  expectedContract: number
}

export const runtimeConfig = () => (globalThis as typeof globalThis & { ruvoConfig: RuntimeConfig }).ruvoConfig
