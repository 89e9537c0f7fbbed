/** Settings that the build writes into the start page. */
export interface RuntimeConfig {
  public: {
    /** Origin of the API. Empty if it is the same as the page's. */
    apiBase: string
    /** Origin of the website, for links that are shared from the phone app. */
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
  /** Version of the API contract that this client uses. */
  expectedContract: number
}

export const runtimeConfig = () => (globalThis as typeof globalThis & { ruvoConfig: RuntimeConfig }).ruvoConfig
