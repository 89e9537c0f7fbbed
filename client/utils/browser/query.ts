/** A query value of a route: missing, single or repeated. */
export type RouteQueryValue = string | null | undefined | (string | null)[]
export type RouteQuery = Record<string, RouteQueryValue>

/** Values for a query. Unset and empty ones are left out. */
export type QueryValues = Record<string, string | number | null | undefined>

export const buildQuery = (values: QueryValues): Record<string, string> => Object.fromEntries(
  Object.entries(values).flatMap(([key, value]) => value == null || value === '' ? [] : [[key, String(value)]]),
)

export const encodeQuery = (values: QueryValues): string => String(new URLSearchParams(buildQuery(values)))

export function withQuery(path: string, values: QueryValues): string {
  const query = encodeQuery(values)
  if (!query) return path
  const separator = path.includes('?') ? '&' : '?'
  return path + separator + query
}

export function splitPathQuery(text: string): { path: string, query: Record<string, string> } {
  const [path = '', ...query] = text.split('?')
  return { path, query: Object.fromEntries(new URLSearchParams(query.join('?'))) }
}

export function firstQueryValue(value: RouteQueryValue): string | undefined {
  return (Array.isArray(value) ? value[0] : value) || undefined
}

/** Returns a redirect path from a query. Ignores links to other sites, including paths that begin with `//` or `/\`. */
export const safeRedirectPath = (value: RouteQueryValue): string | undefined =>
  typeof value === 'string' && /^\/(?![/\\])/.test(value) ? value : undefined
