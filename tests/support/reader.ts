import type { Page } from 'playwright-core'
import { dayKey } from '@/utils/dates/days'

/** A new reader, signed in on this page. Yields a way to call the server as them. */
export async function signUp(page: Page, username: string) {
  const call = async (method: string, path: string, data?: object) => {
    const answer = await page.request.fetch(`/api${path}`, { method, data, headers: { 'X-Ruvo': '1' } })
    if (!answer.ok()) throw new Error(`${method} ${path}: ${answer.status()} ${await answer.text()}`)
    return answer.status() === 204 ? null : answer.json()
  }
  const account = { username, displayName: username, email: `${username}@reader.example`, password: 'reads a lot' }
  await call('POST', '/auth/register', account)
  await call('PATCH', '/me/settings', { onboarded: true })
  return call
}

type Call = Awaited<ReturnType<typeof signUp>>

/** The first book that is found under a title. */
export async function findBook(call: Call, title: string) {
  const { results: [book] } = await call('GET', `/books/search?q=${encodeURIComponent(title)}&defer=true`)
  return book
}

/** Puts that book on the reader's shelf. */
export async function addBook(call: Call, title: string, fields: object) {
  const { id: bookId } = await findBook(call, title)
  return call('POST', '/library', { bookId, localDate: dayKey(), ...fields })
}
