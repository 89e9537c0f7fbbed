import type { Page } from 'playwright-core'
import { dayKey } from '@/utils/dates/days'

/** Signs up a reader on this page. Returns a function that sends requests as this reader. */
export async function signUp(page: Page, username: string) {
  const callApi = async (method: string, path: string, data?: object) => {
    const response = await page.request.fetch(`/api${path}`, { method, data, headers: { 'X-Ruvo': '1' } })
    if (!response.ok()) throw new Error(`${method} ${path}: ${response.status()} ${await response.text()}`)
    const isEmpty = response.status() === 204
    return isEmpty ? null : response.json()
  }
  const account = { username, displayName: username, email: `${username}@reader.example`, password: 'reads a lot' }
  await callApi('POST', '/auth/register', account)
  await callApi('PATCH', '/me/settings', { onboarded: true })
  return callApi
}

type ApiCaller = Awaited<ReturnType<typeof signUp>>

/** Returns the first search result for a title. */
export async function findBook(call: ApiCaller, title: string) {
  const { results: [book] } = await call('GET', `/books/search?q=${encodeURIComponent(title)}&defer=true`)
  return book
}

/** Adds the first search result for a title to the reader's library. */
export async function addBook(call: ApiCaller, title: string, fields: object) {
  const { id: bookId } = await findBook(call, title)
  return call('POST', '/library', { bookId, localDate: dayKey(), ...fields })
}
