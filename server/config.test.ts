import { expect, it } from 'vitest'
import { readConfig } from './config'

it.each([
  { DENY_LIST: '203.0.113.7/' }, { DENY_LIST: 'example.org' }, { RATE_LIMITS: 'signUp:' }, { RATE_LIMITS: 'signup:200' },
  { CATALOGUE_URL: 'openlibrary.org' }, { WEB_ORIGIN: 'ruvo.example' }, { PORT: '80000' },
  { TRUST_PROXY: 'nginx' },
])('rejects the invalid setting %o and names it in the error', settings => {
  expect(() => readConfig(settings)).toThrow(`The setting ${Object.keys(settings)[0]} is not valid`)
})

it('normalises URLs, and keeps an empty cover URL, which turns covers off', () => {
  const { webOrigin, catalogueUrl, catalogueCoversUrl } = readConfig({
    WEB_ORIGIN: 'https://Ruvo.Example:443/', CATALOGUE_URL: 'https://books.example/', CATALOGUE_COVERS_URL: '',
  })
  expect([webOrigin, catalogueUrl, catalogueCoversUrl]).toEqual(['https://ruvo.example', 'https://books.example', ''])
})
