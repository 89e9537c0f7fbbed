/*
 * Provides a Vite plugin that picks files from the finished bundle by module or name, and links
 * them in the head of the page.
 */
import type { HtmlTagDescriptor, Plugin } from 'vite'
import { defaultLocale } from '../../client/i18n/locales.ts'

const defaultTexts = `/locales/${defaultLocale}/index.ts`
const fontsOfFirstScreen = /^assets\/(manrope-latin-wght|cormorant-garamond-latin-[56]00-normal)-/

/** Adds preload links for the texts and fonts that every start needs, but that the browser would discover late. */
export function preloads(): Plugin {
  return {
    name: 'ruvo:preloads',
    // Without a bundle, as on the development server, no links are added.
    transformIndexHtml: (_html, { bundle = {} }) => Object.values(bundle).flatMap(file => {
      const hasDefaultTexts = file.type === 'chunk' && file.facadeModuleId?.endsWith(defaultTexts)
      if (hasDefaultTexts) return preloadLink(file.fileName, { rel: 'modulepreload' })
      const isNeededFont = file.type === 'asset' && fontsOfFirstScreen.test(file.fileName)
      return isNeededFont ? preloadLink(file.fileName, { rel: 'preload', as: 'font' }) : []
    }),
  }
}

/**
 * Browsers request fonts and modules in CORS mode, so a font preloaded without `crossorigin` would
 * be loaded twice.
 */
const preloadLink = (fileName: string, attrs: Record<string, string>): HtmlTagDescriptor =>
  ({ tag: 'link', attrs: { ...attrs, href: `/${fileName}`, crossorigin: true }, injectTo: 'head' })
