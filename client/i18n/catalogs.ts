import { supportedLocales, type Locale } from './locales'

/** The message files of each language, in the order in which they are merged. */
export const catalogFiles = [
  'common', 'onboarding', 'home', 'review', 'search', 'profile', 'social', 'find', 'kast', 'challenges', 'slots',
  'stats', 'wrapped', 'catalog', 'discover', 'sharecase', 'homepick', 'covers', 'taba', 'tabhome', 'challengeshare',
] as const

/** Messages by namespace, compiled by the build. */
export type Catalog = Record<string, Record<string, unknown>>

interface CatalogLoader {
  key: string
  load: () => Promise<Catalog>
  cache: boolean
}

// Each language is a single chunk, since all its texts are always needed together.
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

/** Loads and merges all messages of a language. */
export async function loadMessages(locale: Locale): Promise<Catalog> {
  const pendingCatalogs = catalogLoaders[locale].map(loadCatalog)
  // Wait for all files before rejecting. Otherwise, an immediate retry would reuse requests that are about to fail.
  await Promise.allSettled(pendingCatalogs)
  return mergeCatalogs(await Promise.all(pendingCatalogs))
}

function mergeCatalogs(catalogs: readonly Catalog[]): Catalog {
  const messages: Catalog = {}
  for (const catalog of catalogs) {
    // Files may share a namespace. For example, challenges has its own error texts.
    for (const [namespace, texts] of Object.entries(catalog)) {
      messages[namespace] = { ...messages[namespace], ...texts }
    }
  }
  return messages
}
