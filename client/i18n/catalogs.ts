import { supportedLocales, type Locale } from './locales'

/** The files of every language, in the order in which they are merged. */
export const catalogFiles = [
  'common', 'onboarding', 'home', 'review', 'search', 'profile', 'social', 'find', 'kast', 'challenges', 'slots',
  'stats', 'wrapped', 'catalog', 'discover', 'sharecase', 'homepick', 'covers', 'taba', 'tabhome', 'challengeshare',
] as const

/** Namespaces with their messages, which the build has already compiled. */
export type Catalog = Record<string, Record<string, unknown>>

interface CatalogLoader {
  key: string
  load: () => Promise<Catalog>
  cache: boolean
}

// The texts of a language are always needed together, so they come in one download.
const catalogImports = import.meta.glob<Record<string, Catalog>>('../locales/*/index.ts', { import: 'default' })

async function importCatalog(locale: Locale, file: string): Promise<Catalog> {
  const catalogs = await catalogImports[`../locales/${locale}/index.ts`]?.()
  const catalog = catalogs?.[`./${file}.json`]
  if (!catalog) throw new Error(`There is no message catalog ${locale}/${file}`)
  return catalog
}

const createLoaders = (locale: Locale): CatalogLoader[] => catalogFiles.map(file =>
  ({ key: `${locale}/${file}`, load: () => importCatalog(locale, file), cache: true }))

export const catalogLoaders = Object.fromEntries(
  supportedLocales.map(locale => [locale, createLoaders(locale)]),
) as Record<Locale, CatalogLoader[]>

const catalogCache = new Map<string, Promise<Catalog>>()

function loadCatalog({ key, load, cache }: CatalogLoader): Promise<Catalog> {
  const cachedCatalog = catalogCache.get(key)
  if (cachedCatalog) return cachedCatalog

  const loading = load()
  if (cache) {
    catalogCache.set(key, loading)
    loading.catch(() => catalogCache.delete(key))
  }
  return loading
}

/** All messages of a language in one tree. */
export async function loadMessages(locale: Locale): Promise<Catalog> {
  const loading = catalogLoaders[locale].map(loadCatalog)
  // Whoever tries again at once mustn't meet those that are still failing.
  await Promise.allSettled(loading)
  const catalogs = await Promise.all(loading)
  const messages: Catalog = {}
  for (const catalog of catalogs) {
    // Two files may share a namespace: challenges has error texts of its own.
    for (const [namespace, texts] of Object.entries(catalog)) {
      messages[namespace] = { ...messages[namespace], ...texts }
    }
  }
  return messages
}
