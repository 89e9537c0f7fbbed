// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { beforeAll, expect, test } from 'vitest'
import { loadFallbackTexts } from '@/i18n'
import ProfileLinks from './ProfileLinks.vue'

// The texts are loaded once for all tests here, since the expected labels contain text as well as
// handles.
beforeAll(loadFallbackTexts)

/**
 * Returns the address of each rendered link, so an empty array means that the component has shown
 * none.
 */
const links = (instagram?: string | null, goodreads?: string | null) =>
  mount(ProfileLinks, { props: { instagram, goodreads } }).findAll('a').map(link => link.attributes('href'))

test('links to profiles are labelled with the name of the site', () => {
  const row = mount(ProfileLinks, { props: { instagram: 'read.more_22', goodreads: 'user/show/123-some_name' } })
  expect(row.findAll('a').map(link => [link.text(), link.attributes('aria-label'), link.attributes('href')])).toEqual([
    ['@read.more_22', 'Instagram: @read.more_22', 'https://www.instagram.com/read.more_22/'],
    ['Goodreads', 'Goodreads: Goodreads', 'https://www.goodreads.com/user/show/123-some_name'],
  ])
  expect(row.find('a').attributes()).toMatchObject({ target: '_blank', rel: 'noopener noreferrer' })
})

test('invalid profile names aren\'t shown as links', () => {
  // The entries break different rules, such as a capital letter, a dot at either end, two dots in
  // a row, 31 characters or a trailing line break.
  const handles = ['Mara', '.mara', 'mara.', 'ma..ra', 'ma ra', '@mara', 'a'.repeat(31), '"><img src=x>', 'mara\n']
  const paths = ['a.b', '?id=1', 'javascript:alert(1)', 'a b', 'a'.repeat(81), '<b>', '']
  expect(handles.flatMap(handle => links(handle))).toEqual([])
  expect(paths.flatMap(path => links(null, path))).toEqual([])
  expect(mount(ProfileLinks).find('*').exists()).toBe(false)
  // The longest accepted values have 30 and 80 characters, one less than the rejected ones above.
  // This also proves that `links` does find links.
  expect([links('a'.repeat(30)), links(null, 'a'.repeat(80))].flat()).toHaveLength(2)
})
