// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { router } from '@/router'
import { guardRedirect } from './guardRoutes'

// Null means that the page may be opened. '/nowhere' matches no route and so has no `public` flag,
// which sends guests away, while '/onboarding/account' names its own target for readers instead of
// '/home'.
test.for([
  ['/home', null, '/welcome'],
  ['/onboarding/import', null, '/welcome'],
  ['/nowhere', null, '/welcome'],
  ['/login', '/home', null],
  ['/welcome', '/home', null],
  ['/onboarding/goal', null, null],
  ['/onboarding/account', '/onboarding/import', null],
  ['/reset-password', null, null],
  ['/k/abc', null, null],
] as const)('%s redirects a reader to %s and a guest to %s', ([path, reader, guest]) => {
  const { meta } = router.resolve(path)
  expect([guardRedirect(meta, true), guardRedirect(meta, false)]).toEqual([reader, guest])
})
