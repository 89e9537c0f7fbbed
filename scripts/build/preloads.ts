import type { HtmlTagDescriptor, Plugin } from 'vite'
import { defaultLocale } from '../../client/i18n/locales.ts'

const firstTexts = `/locales/${defaultLocale}/index.ts`
const firstFonts = /^assets\/(manrope-latin-wght|cormorant-garamond-latin-[56]00-normal)-/

/** Adds preload links for the texts and fonts that every start needs, but that the browser would discover late. */
export function preloads(): Plugin {
  return {
    name: 'ruvo:preloads',
    transformIndexHtml: (_html, { bundle = {} }) => Object.values(bundle).flatMap(file => {
      const hasFirstTexts = file.type === 'chunk' && file.facadeModuleId?.endsWith(firstTexts)
      if (hasFirstTexts) return preloadLink(file.fileName, { rel: 'modulepreload' })
      const isFirstFont = file.type === 'asset' && firstFonts.test(file.fileName)
      return isFirstFont ? preloadLink(file.fileName, { rel: 'preload', as: 'font' }) : []
    }),
  }
}

const preloadLink = (fileName: string, attrs: Record<string, string>): HtmlTagDescriptor =>
  ({ tag: 'link', attrs: { ...attrs, href: `/${fileName}`, crossorigin: true }, injectTo: 'head' })
