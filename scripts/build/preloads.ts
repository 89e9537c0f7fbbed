import type { HtmlTagDescriptor, Plugin } from 'vite'
import { defaultLocale } from '../../client/i18n/locales.ts'

const firstTexts = `/locales/${defaultLocale}/index.ts`
const firstFonts = /^assets\/(manrope-latin-wght|cormorant-garamond-latin-[56]00-normal)-/

/** Adds preload links for the texts and fonts that every start needs, but that the browser would discover late. */
export function preloads(): Plugin {
  return {
    name: 'ruvo:preloads',
    transformIndexHtml: (_html, { bundle = {} }) => Object.values(bundle).flatMap(file => {
      if (file.type === 'chunk') {
        return file.facadeModuleId?.endsWith(firstTexts) ? preload(file.fileName, { rel: 'modulepreload' }) : []
      }
      return firstFonts.test(file.fileName) ? preload(file.fileName, { rel: 'preload', as: 'font' }) : []
    }),
  }
}

const preload = (fileName: string, attrs: Record<string, string>): HtmlTagDescriptor =>
  ({ tag: 'link', attrs: { ...attrs, href: `/${fileName}`, crossorigin: true }, injectTo: 'head' })
