import { sql, type SQL } from 'drizzle-orm'
import { isbnForms, isValidIsbn } from '@contract/isbn'
import type { Locale } from '@contract/keys'
import type { Id } from '@contract/records'
import { sqlArray } from '../db'
import { titleIn } from '../records/bookRecords'

/** The ISBN prefixes of publishers in each language. */
const isbnPrefixes: Partial<Record<Locale, RegExp>> = {
  en: /^(978[01]|9798)/,
  nl: /^9789[04]/,
  de: /^9783/,
  fr: /^(9782|97910)/,
  es: /^978(84|607|612|628|631|950|956|958|959|968|970|980|987|9907|9915|9917|9929|9930|9942|9945|9962|9968|9972|9974|9977|9978|99905|99922|99923|99924|99925|99926|99939|99953|99954|99961|99964|99967|99974|99979)/,
  pt: /^978(65|85|972|989)/,
  pl: /^97883/,
}

export function languageOfIsbn(isbn: string): string | null {
  const { isbn13 } = isbnForms(isbn)
  const [language = null] = Object.entries(isbnPrefixes).find(([, prefix]) => prefix.test(isbn13)) ?? []
  return language
}

/**
 * The title that search results show for a work, for queries with `viewerJoins`. Unless the reader has a copy of their
 * own, it is the title in the language of the searched ISBN, or the one that fits the searched words best. `series` is
 * the name of the searched series, if the text also has other words.
 */
export function searchResultTitle(text: string, resultIds: readonly Id[], series = text): SQL<string> {
  const defaultTitle = titleIn(sql`viewer.locale`)
  if (isValidIsbn(text)) return sql`coalesce(mine.title, works.titles ->> ${languageOfIsbn(text)}, ${defaultTitle})`
  const isSeries = sql`(select names_series(search_key(${series}), ${sqlArray(resultIds, 'uuid')}))`
  return sql`coalesce(mine.title,
    found_title(search_key(${text}), ${isSeries}, ${defaultTitle}, works.titles, works.byline))`
}
