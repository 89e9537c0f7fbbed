// @vitest-environment happy-dom
import { Capacitor } from '@capacitor/core'
import { flushPromises, enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Book, CoverChoice } from '@contract/records'
import { loadFallbackTexts } from '@/i18n'
import { useShelfStore } from '@/stores/bookcase'
import { useUiStore } from '@/stores/ui'
import { fakeServer } from '@/testing/fakeServer'
import CoverPickerSheet from './CoverPickerSheet.vue'
import PhotoInput from './PhotoInput.vue'

// Unmounts each sheet, so that its watchers don't react to the next test.
enableAutoUnmount(afterEach)
beforeAll(loadFallbackTexts)
beforeEach(() => setActivePinia(createPinia()))

const book = { id: 'emma', title: 'Emma', authors: [{ id: 'austen', name: 'Jane Austen' }] } as Book
/**
 * Basis for the server's answers, without any cover. Tests override only the fields that they are
 * about.
 */
const nothing: CoverChoice = {
  choice: 'work', editionId: null, workCoverUrl: null, photoUrl: null, reported: false, editions: [],
}

/**
 * The sheet is mounted open, which makes it load the covers at once. The flush lets that answer
 * arrive before a test looks at the tiles.
 */
async function openPicker(choices: Partial<CoverChoice>) {
  const server = fakeServer({ 'GET /books/emma/covers': { ...nothing, ...choices } })
  const sheet = mount(CoverPickerSheet, { props: { open: true, book } })
  await flushPromises()
  return {
    server,
    sheet,
    // Lists the labels in the order of the page, and drops parts that have none.
    options: () => sheet.findAll('.covers > *, .covers input')
      .map(part => part.attributes('aria-label')).filter(Boolean),
    use: () => sheet.get('[data-testid="cover-use"]').trigger('click'),
  }
}

test('the cover picker offers all available covers, and saves the chosen one', async () => {
  const { server, sheet, options, use } = await openPicker({
    choice: 'edition', editionId: 'e2', workCoverUrl: '/api/covers/1', photoUrl: '/api/cover-photos/1',
    editions: [
      { id: 'e1', coverUrl: '/api/covers/2', publisher: 'Querido', language: 'dut', year: 2019 },
      { id: 'e2', coverUrl: '/api/covers/3', publisher: null, language: '?', year: null },
    ],
  })
  // The second edition has no publisher, no year and no known language, so its label is the
  // fallback name without details or separator.
  expect(options()).toEqual([
    'Simple, Made by Ruvo', 'Your photo, Also in your shared bookcase', 'New photo, Camera or photos',
    'Current cover, As everyone sees it', 'Querido, Dutch · 2019', 'Edition',
  ])
  await use()
  // The second click comes while the first request is still unanswered, and must not send another.
  await use()
  // The first call is the GET that loaded the covers, so it is skipped.
  expect(server.calls.slice(1).map(({ body }) => body)).toEqual([{ choice: 'edition', editionId: 'e2' }])
  server.call('PUT /books/emma/cover-choice').answer({ id: 'emma', coverUrl: '/api/covers/3', coverTint: null })
  await flushPromises()
  expect(sheet.emitted('chosen')).toEqual([[{ id: 'emma', coverUrl: '/api/covers/3', coverTint: null }]])
})

test('the cover picker asks for a photo if a book has no other cover', async () => {
  const { server, sheet, use } = await openPicker({})
  expect(sheet.text()).toContain('There is no other cover for this book.')
  expect(sheet.find('[data-testid="cover-photo-cta"]').exists()).toBe(true)
  // No tile was clicked. The answer says `work` but has no work cover, so the picker has selected
  // the plain tile instead, and that is what gets saved.
  await use()
  expect(server.call('PUT /books/emma/cover-choice').body).toEqual({ choice: 'plain' })
})

test('the cover picker refuses a file that isn\'t a photo, and lets readers choose another one', async () => {
  const { server, sheet } = await openPicker({})
  // Makes the decoding of the file fail, so the photo is refused before anything is uploaded. The
  // list of calls below therefore has only the GET.
  vi.stubGlobal('createImageBitmap', () => Promise.reject(new Error('no picture')))
  sheet.getComponent(PhotoInput).vm.$emit('pick', new File(['text'], 'notes.txt'))
  await vi.waitFor(() => expect(useUiStore().toasts.map(({ key }) => key)).toEqual(['covers.photoError']))
  expect(server.names()).toEqual(['GET /books/emma/covers'])
  // The button must be enabled again after the failure, or readers couldn't pick another file.
  expect(sheet.get('[data-testid="cover-photo-add"]').attributes('disabled')).toBeUndefined()
})

test('the photo field offers a choice between camera and gallery only on Android', async () => {
  // Replaces the click of all inputs, so that no file dialog is needed and the clicks can be
  // counted.
  const click = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {})
  const input = mount(PhotoInput)
  input.vm.open()
  expect(click).toHaveBeenCalledOnce()

  vi.spyOn(Capacitor, 'getPlatform').mockReturnValue('android')
  input.vm.open()
  // Still one click in total: on Android, `open` shows buttons first and leaves the input alone.
  expect(click).toHaveBeenCalledOnce()
  await input.vm.$nextTick()
  await input.findAll('button').find(button => button.text() === 'Take a photo')?.trigger('click')
  // The second entry is the input that received the second click. If the button weren't found,
  // there would be no such entry and this line would fail.
  expect((click.mock.contexts[1] as HTMLInputElement).getAttribute('capture')).toBe('environment')
})

test('a new cover appears everywhere in the app', async () => {
  const { server, use } = await openPicker({ choice: 'plain' })
  const shelf = useShelfStore()
  // Makes a separate book object for each tab, so the new cover has to reach both copies of the
  // same book.
  const copy = (id: string, position: number) =>
    ({ id: `my-${id}`, status: 'read', position, book: { id, coverUrl: 'old', coverTint: '#000000' } })
  for (const [tab, position] of [['read', 1], ['favourites', 2]] as const) {
    server.rules[`GET /shelf/books?tab=${tab}`] = { items: [copy('emma', position), copy('dune', 0)], counts: {} }
    await shelf.loadTab(tab)
  }

  server.rules['PUT /books/emma/cover-choice'] = { id: 'emma', coverUrl: 'new', coverTint: null }
  await use()
  await flushPromises()
  const covers = ['read', 'favourites'].map(tab => shelf.tabs[tab]?.map(({ book }) => book.coverUrl))
  // Only the chosen book changes. The other one in each tab keeps its old cover.
  expect(covers).toEqual([['new', 'old'], ['new', 'old']])
})
