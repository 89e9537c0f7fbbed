/*
 * Tests accounts through the HTTP interface: registration, sign-in limits, profile, settings,
 * photo, sessions, password resets and deletion. Requests go out through `server.guest`, through
 * readers made by `server.reader`, or through callers that hold the token of a phone sign-in.
 * Where the interface can't show or cause something, a test reads or writes the database directly.
 * `setClock` moves the time for limits and expiry, and `waitForBackgroundWork` must finish before
 * a test looks at the mails.
 */
import { randomBytes } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { eq, sql } from 'drizzle-orm'
import sharp from 'sharp'
import { describe, expect, it } from 'vitest'
import type { ErrorBody } from '@contract/errors'
import type { CurrentUser, LoginSession, SignedIn, UserSettings } from '@contract/records'
import { waitForBackgroundWork } from '../background'
import { rows } from '../db'
import { clubs, feedback, groupReads, stamps, users } from '../db/schema'
import { runDueJobs } from '../jobs'
import { addBook, addWork, setClock, useServer } from '../testing'
import { Caller } from '../testing/caller'
import { addClub } from '../testing/sharedReads'

/**
 * With a trusted proxy, `X-Forwarded-For` decides the address of a request, which lets the tests
 * below sign in from many addresses.
 */
const server = useServer({ TRUST_PROXY: '1' })
/**
 * The capitals and outer spaces are deliberate: email address and username are stored in lower
 * case, the display name is trimmed, and the password keeps its spaces.
 */
const ada = { email: 'Ada@Example.org', username: 'Ada.L', displayName: ' Ada ', password: ' long enough ' }
const nativeHeaders = { 'X-Ruvo-Client': 'native' }

/** Signs up or in as the phone app does, which gets a token instead of a cookie. */
async function signInOnPhone(path: string, body: object) {
  // The header of the native client makes the server put the token into the body, where `Caller`
  // can take it from.
  const response = await server.guest.send('POST', path, body, nativeHeaders)
  expect(response.status).toBe(200)
  const user = await response.json() as SignedIn
  return { user, caller: new Caller(server.request, user.token) }
}

describe('signing up and in', () => {
  it('accepts the email address or the username, and the password exactly as typed', async () => {
    const { user } = await signInOnPhone('/auth/register', ada)
    expect(user).toMatchObject({ email: 'ada@example.org', username: 'ada.l', displayName: 'Ada' })
    expect(user.settings).toMatchObject({ theme: 'basis', onboarded: false, dailyGoalMinutes: 20, reminderTime: '20:30' })
    // Both differ from the stored spelling in their capitals, so this also shows that a login
    // ignores case.
    for (const login of ['ADA@example.org', 'ada.L']) {
      const { caller } = await signInOnPhone('/auth/login', { login, password: ada.password })
      expect((await caller.get<CurrentUser>('/me')).id).toBe(user.id)
    }
    // The same password without its outer spaces must fail, which shows that the server doesn't
    // trim it.
    expect(await server.guest.errorCode('POST', '/auth/login', { login: 'ada.l', password: 'long enough' }))
      .toBe('invalid_credentials')
  })

  // Each row spoils one field of an otherwise valid account, so the error must name just that
  // field.
  it.each([
    [{ email: 'ada' }, 'invalid_email', 'email'],
    [{ username: 'a b' }, 'invalid_username', 'username'],
    [{ displayName: '  ' }, 'invalid_display_name', 'displayName'],
    [{ password: '123456789' }, 'weak_password', 'password'],
    [{ email: 'taken@example.org' }, 'email_taken', 'email'],
    [{ username: 'TAKEN' }, 'username_taken', 'username'],
  ])('rejects a new account with %o', async (change, code, field) => {
    await server.reader('taken')
    const response = await server.guest.send('POST', '/auth/register', { ...ada, ...change })
    expect(await response.json()).toEqual({ code, field })
    expect(await server.db.$count(users)).toBe(1)
  })

  it('rejects very long texts without blocking the server', async () => {
    const reader = await server.reader('reader')
    // Long runs of one character are the worst case for regular expressions that backtrack: their
    // time can grow with the square of the length. At 900,000 characters, such a pattern would
    // keep the test from ending in time.
    const [email, goodreads] = [`a@${'.'.repeat(900_000)}@`, `a${'/'.repeat(900_000)}a`]
    expect(await server.guest.errorCode('POST', '/auth/password-reset', { email })).toBe('invalid_email')
    expect(await reader.errorCode('PATCH', '/me', { goodreads })).toBe('invalid_goodreads')
  })

  it('signs a browser in with a cookie that scripts can’t read', async () => {
    const response = await server.guest.send('POST', '/auth/register', ada)
    expect(await response.json()).not.toHaveProperty('token')
    const cookie = response.headers.get('Set-Cookie') ?? ''
    expect(cookie).toMatch(/^ruvo_session=.*HttpOnly.*SameSite=Lax/)
    // A browser sends back just the name and value, so the attributes after the first semicolon
    // are cut off.
    const me = await server.guest.send('GET', '/me', undefined, { Cookie: cookie.split(';')[0] ?? '' })
    expect(me.status).toBe(200)
  })

  // Returns `in` or the error code, so that wrong passwords and blocked attempts can be told
  // apart.
  const signInFrom = async (address: string, password: string) => {
    const response = await server.guest.send('POST', '/auth/login', { login: 'ada.l', password }, { 'X-Forwarded-For': address })
    return response.status === 200 ? 'in' : (await response.json() as ErrorBody).code
  }
  // The guesses run in parallel, so a limit that counts an attempt only after checking the
  // password would let too many through.
  const guessFrom = (address: string, count: number) =>
    Promise.all(Array.from({ length: count }, () => signInFrom(address, 'wrong')))
  // Counts the guesses whose password was really checked. Blocked ones get `too_many_attempts`
  // instead.
  const countWrongPasswords = (codes: string[]) => codes.filter(code => code === 'invalid_credentials').length

  it('blocks an address after ten wrong passwords, but not the reader at another address', async () => {
    setClock('2025-03-03T12:00:00Z')
    await signInOnPhone('/auth/register', ada)

    // Of 120 guesses, ten are checked. After that, even the right password is refused from this
    // address, while another address still gets in.
    expect(countWrongPasswords(await guessFrom('192.0.2.1', 120))).toBe(10)
    expect(await signInFrom('192.0.2.1', ada.password)).toBe('too_many_attempts')
    expect(await signInFrom('198.51.100.1', ada.password)).toBe('in')

    // These twelve addresses share their first 64 bits, `2001:db8:0:1`, and count as one: ten of
    // their 120 guesses are checked. The next network, `2001:db8:0:2`, isn't affected.
    const networkCodes = await Promise.all(Array.from({ length: 12 }, (_, number) => guessFrom(`2001:db8:0:1::${number}`, 10)))
    expect(countWrongPasswords(networkCodes.flat())).toBe(10)
    expect(await signInFrom('2001:db8:0:2::1', ada.password)).toBe('in')

    // Twelve separate IPv4 addresses could make 120 guesses at ten each, but the account has a
    // limit, too. With the 10 + 10 wrong passwords from above, these 80 bring it to 100, and then
    // no address gets in.
    const botnetCodes = await Promise.all(Array.from({ length: 12 }, (_, number) => guessFrom(`203.0.113.${number}`, 10)))
    expect(countWrongPasswords(botnetCodes.flat())).toBe(80)
    expect(await signInFrom('198.51.100.1', ada.password)).toBe('too_many_attempts')
    // Sixteen minutes later, the blocks are over.
    setClock('2025-03-03T12:16:00Z')
    expect(await signInFrom('192.0.2.1', ada.password)).toBe('in')
  })

  it('doesn’t let one internet customer lock a reader out by switching between thousands of IPv6 networks', async () => {
    await signInOnPhone('/auth/register', ada)
    // The 15 networks differ in their fourth group and share the first 48 bits, `2001:db8:7`. Ten
    // guesses for each would make 150, but a limit for the wider network stops them at 30, well
    // below the 100 that would lock the account.
    const customerCodes = await Promise.all(Array.from({ length: 15 }, (_, number) => guessFrom(`2001:db8:7:${number}::1`, 10)))
    expect(countWrongPasswords(customerCodes.flat())).toBe(30)
    // This is an IPv4 address in IPv6 notation. All such addresses share their first 64 bits, so
    // treating them as IPv6 would put unrelated readers under one limit.
    expect(await signInFrom('::ffff:198.51.100.1', ada.password)).toBe('in')
  })
})

describe('the profile', () => {
  // Links and handles are reduced to the part that identifies the profile, and a blank text
  // becomes null. The empty change in the last row is valid and leaves the username as it was.
  it.each([
    [{ displayName: ' Ada ', bio: ' ' }, { displayName: 'Ada', bio: null }],
    [{ instagram: 'https://www.instagram.com/Ada.reads/?hl=en' }, { instagram: 'ada.reads' }],
    [{ instagram: '@ada_reads' }, { instagram: 'ada_reads' }],
    [{ goodreads: 'www.goodreads.com/user/show/12-ada?x=1' }, { goodreads: 'user/show/12-ada' }],
    [{ username: '@Ada' }, { username: 'ada' }],
    [{}, { username: 'reader' }],
  ])('stores the profile change %j as %j', async (change, stored) => {
    const reader = await server.reader('reader')
    expect(await reader.patch('/me', change)).toMatchObject(stored)
  })

  it.each([
    [{ instagram: 'evil.com/x' }, 'invalid_instagram'],
    [{ instagram: 'a..b' }, 'invalid_instagram'],
    [{ goodreads: 'javascript:alert(1)' }, 'invalid_goodreads'],
    [{ bio: 'x'.repeat(301) }, 'bio_too_long'],
    [{ displayName: 'New', username: 'taken' }, 'username_taken'],
    [{ displayName: 'a\u0000b' }, 'invalid_body'],
    [{ displayName: 7 }, 'invalid_display_name'],
    [{ displayName: '\u200B\u3164' }, 'invalid_display_name'],
    [[], 'invalid_body'],
  ])('rejects the profile change %o and stores none of it', async (change, code) => {
    await server.reader('taken')
    const reader = await server.reader('reader')
    expect(await reader.errorCode('PATCH', '/me', change)).toBe(code)
    expect(await reader.get('/me')).toMatchObject({ displayName: 'Reader', username: 'reader', instagram: null })
  })

  // PostgreSQL, for instance, reads `+05:30` in the POSIX way, as west of Greenwich instead of
  // east.
  it.each(['US/Pacific-New', '+05:30', 'Mars/Olympus'])('rejects the time zone %s, which the database would misread', async timeZone => {
    const reader = await server.reader('reader')
    expect(await reader.errorCode('PUT', '/me/time-zone', { timeZone })).toBe('invalid_body')
  })

  it('changes only the given settings, and awards today’s stamp if the new goal is reached', async () => {
    setClock('2025-03-03T12:00:00Z')
    const reader = await server.reader('reader')
    const userBookId = await addBook(server.db, reader)
    // 600 seconds are exactly the new goal of ten minutes. The row bypasses the interface, so the
    // stamp can only come from the change of the goal.
    await server.db.execute(sql`
      insert into reading_log (user_id, user_book_id, timed, day, seconds, at, created_at)
      values (${reader.id}, ${userBookId}, true, '2025-03-03', 600, now(), now())`)
    const homeBlocks = [{ key: 'goals', visible: false }, { key: 'date' }]
    // The three changes run at once, each with another setting. If the server read all settings
    // and wrote them back as a whole, one change could undo another.
    await Promise.all([
      reader.patch('/me/settings', { favouriteGenres: ['crime', 'romance', 'crime'] }),
      reader.patch('/me/settings', { homeBlocks }),
      reader.patch('/me/settings', { dailyGoalMinutes: 10 }),
    ])
    // The duplicate genre is gone and the genres are in the server's order, not the one sent. A
    // block without `visible` counts as visible.
    expect((await reader.get<{ settings: UserSettings }>('/me')).settings).toMatchObject({
      favouriteGenres: ['romance', 'crime'], dailyGoalMinutes: 10,
      homeBlocks: [{ key: 'goals', visible: false }, { key: 'date', visible: true }],
    })
    expect(await server.db.$count(stamps)).toBe(1)
    expect(await reader.errorCode('PATCH', '/me/settings', { reminderTime: '24:00' })).toBe('invalid_time')
  })

  it('stores a photo without its metadata, and deletes the previous one', async () => {
    const reader = await server.reader('reader')
    const photo = sharp({ create: { width: 512, height: 512, channels: 3, background: '#3B5BA5' } })
    const image = (await photo.jpeg().withExif({ IFD0: { Copyright: 'secret' } }).toBuffer()).toString('base64')
    const { avatarUrl } = await reader.put<CurrentUser>('/me/avatar', { image })
    // The stored address begins with `/api`, but the callers take paths without it.
    const file = await server.guest.send('GET', String(avatarUrl).slice('/api'.length))
    expect(file.headers.get('Access-Control-Allow-Origin')).toBe('*')
    const bytes = Buffer.from(await file.arrayBuffer())
    expect(await sharp(bytes).metadata()).toMatchObject({ format: 'jpeg', width: 512 })
    expect(bytes.includes('secret')).toBe(false)

    // Even the same image gets a new address, and the old one stops working.
    expect((await reader.put<CurrentUser>('/me/avatar', { image })).avatarUrl).not.toBe(avatarUrl)
    expect(await server.guest.errorCode('GET', String(avatarUrl).slice('/api'.length))).toBe('not_found')
    // The cases are a JPEG cut short, an intact PNG, and data one byte over a million. The last
    // isn't an image at all, yet gets the error about its size, so the size is checked first.
    for (const [broken, code] of [
      [image.slice(0, 400), 'invalid_image'],
      [(await photo.png().toBuffer()).toString('base64'), 'invalid_image'],
      [randomBytes(1_000_001).toString('base64'), 'image_too_large'],
    ]) expect(await reader.errorCode('PUT', '/me/avatar', { image: broken })).toBe(code)
  })
})

describe('security', () => {
  it('ends sessions on other devices on request, and after a password change', async () => {
    const { caller: first, user } = await signInOnPhone('/auth/register', ada)
    const login = { login: user.username, password: ada.password }
    const { caller: second } = await signInOnPhone('/auth/login', login)
    const devices = await first.get<LoginSession[]>('/me/sessions')
    expect(devices.map(device => device.current)).toEqual([true, false])
    expect(await first.errorCode('DELETE', `/me/sessions/${devices[0]?.id}`)).toBe('current_session')
    // A stranger who knows the id of a session can't end it: the second device still works
    // afterwards.
    await (await server.reader('stranger')).delete(`/me/sessions/${devices[1]?.id}`)
    await second.get('/me')
    // The second round asks to end a session that has already ended.
    for (let time = 0; time < 2; time++) await first.delete(`/me/sessions/${devices[1]?.id}`)
    expect(await second.errorCode('GET', '/me')).toBe('unauthorized')

    const { caller: third } = await signInOnPhone('/auth/login', login)
    const change = { currentPassword: ada.password, newPassword: 'another password' }
    expect(await first.errorCode('POST', '/me/password', { ...change, currentPassword: 'x' })).toBe('wrong_password')
    // The device that changes the password stays signed in, and the third one is signed out.
    await first.post('/me/password', change)
    expect(await third.errorCode('GET', '/me')).toBe('unauthorized')
    await first.get('/me')
  })

  it('ends sessions that were started with the old password while it was being changed', async () => {
    const { caller, user } = await signInOnPhone('/auth/register', ada)
    const login = { login: user.username, password: ada.password }
    let isChanging = true
    // Not awaited yet, so that the sign-ins below overlap with the change.
    const change = caller.post('/me/password', { currentPassword: ada.password, newPassword: 'another password' })
      .finally(() => { isChanging = false })
    const signIns: Promise<Response>[] = []
    // A sign-in starts about every 20 milliseconds until the change is done, so some check the old
    // password before it is replaced and could create their session afterwards.
    while (isChanging) {
      signIns.push(Promise.resolve(server.guest.send('POST', '/auth/login', login, nativeHeaders)))
      await wait(20)
    }
    await change
    for (const response of await Promise.all(signIns)) {
      const { token } = await response.json() as SignedIn
      // Sign-ins that came too late have no token. Those that succeeded must have lost their
      // session by now.
      if (token) expect(await new Caller(server.request, token).errorCode('GET', '/me')).toBe('unauthorized')
    }
  })

  it('signs a blocked account out at once, and closes its event stream', async () => {
    const { caller, user } = await signInOnPhone('/auth/register', ada)
    const { body } = await caller.send('GET', '/social/stream')
    const stream = body?.getReader()
    // The first read waits until the stream has really begun. Otherwise, the block could come
    // before there is anything to close.
    await stream?.read()
    // Written straight to the database, so the server has to learn of the block from there. No
    // condition is needed, since Ada is the only user.
    await server.db.update(users).set({ blockedAt: new Date() })
    expect((await stream?.read())?.done).toBe(true)
    expect(await caller.errorCode('GET', '/me')).toBe('unauthorized')
    const login = { login: user.username, password: ada.password }
    expect(await server.guest.errorCode('POST', '/auth/login', login)).toBe('account_blocked')
  })

  it('ends a session after ninety days without use', async () => {
    setClock('2025-01-01T12:00:00Z')
    const reader = await server.reader('reader')
    // 89 days after the start, the session still works, and this use extends it. The next date is
    // 90 days and one second after this one, just past the limit.
    setClock('2025-03-31T12:00:00Z')
    await reader.get('/me')
    setClock('2025-06-29T12:00:01Z')
    expect(await reader.errorCode('GET', '/me')).toBe('unauthorized')
  })

  it('renews the cookie of a session at each start of the app', async () => {
    const cookie = (await server.guest.send('POST', '/auth/register', ada)).headers.get('Set-Cookie') ?? ''
    const me = await server.guest.send('GET', '/me', undefined, { Cookie: cookie.split(';')[0] ?? '' })
    // The whole header must be equal, so the renewed cookie keeps its value and all attributes.
    expect(me.headers.get('Set-Cookie')).toBe(cookie)
  })

  it('mails a password reset link that works only once', async () => {
    const { caller, user } = await signInOnPhone('/auth/register', ada)
    // The request for an unknown address gets no error code here, but the single mail below shows
    // that nothing was sent for it.
    await server.guest.post('/auth/password-reset', { email: 'nobody@example.org' })
    await server.guest.post('/auth/password-reset', { email: ada.email })
    await waitForBackgroundWork()
    expect(server.mails).toHaveLength(1)
    const link = new URL(/https:\S+/.exec(server.mails[0]?.text ?? '')?.[0] ?? '')
    expect(link.origin + link.pathname).toBe('https://ruvo.test/reset-password')
    const token = link.searchParams.get('token')

    const path = '/auth/password-reset/confirm'
    // A password that is too weak doesn't use up the link, since the same token works right after.
    expect(await server.guest.errorCode('POST', path, { token, password: 'short' })).toBe('weak_password')
    await server.guest.post(path, { token, password: 'a brand new one' })
    expect(await server.guest.errorCode('POST', path, { token, password: 'a brand new one' })).toBe('invalid_token')
    expect(await caller.errorCode('GET', '/me')).toBe('unauthorized')
    await signInOnPhone('/auth/login', { login: user.username, password: 'a brand new one' })
  })

  // Both rows use up the limit of the address with twelve wrong passwords. If they were for Ada's
  // own account, her reset lifts the block. If they were for `bo`, it stays, or else anyone could
  // reset their own password to go on guessing at others.
  it.each([
    ['lets a reader sign in after too many wrong passwords', ada.email, 200],
    ['doesn’t allow more guesses at the passwords of others', 'bo', 429],
  ])('a password reset %s', async (_, tried, status) => {
    await signInOnPhone('/auth/register', ada)
    const signIn = (password: string, login = ada.email) => server.guest.send('POST', '/auth/login', { login, password })
    for (let tries = 0; tries < 12; tries++) await signIn('the old one?', tried)
    // Even the right password is refused now, which shows that the block is in force before the
    // reset.
    expect((await signIn(ada.password)).status).toBe(429)
    await server.guest.post('/auth/password-reset', { email: ada.email })
    await waitForBackgroundWork()
    const token = /token=(\S+)/.exec(server.mails[0]?.text ?? '')?.[1]
    await server.guest.post('/auth/password-reset/confirm', { token, password: 'a brand new one' })
    expect((await signIn('a brand new one')).status).toBe(status)
  })

  it('rejects a reset link that was mailed to a former address', async () => {
    const { caller } = await signInOnPhone('/auth/register', ada)
    await server.guest.post('/auth/password-reset', { email: ada.email })
    await waitForBackgroundWork()
    const token = /token=(\S+)/.exec(server.mails[0]?.text ?? '')?.[1]
    // The link was sent to the old address, so changing the address must make its token invalid.
    await caller.post('/me/email', { email: 'new@example.org', password: ada.password })
    expect(await server.guest.errorCode('POST', '/auth/password-reset/confirm', { token, password: 'a brand new one' }))
      .toBe('invalid_token')
  })

  it('hides a deleted account, restores it at a sign-in within thirty days, and erases it later', async () => {
    setClock('2025-03-03T12:00:00Z')
    const { caller, user } = await signInOnPhone('/auth/register', ada)
    const [workId, otherWorkId] = [await addWork(server.db, 'One'), await addWork(server.db, 'Two')]
    const { clubId } = await addClub(server.db, { owner: user, workId, otherWorkId })
    await caller.post('/feedback', { kind: 'idea', text: 'More shelves', includeDevice: false, device: null, screenshots: [] })
    await caller.post('/me/delete', { password: ada.password })
    expect(await caller.errorCode('GET', '/me')).toBe('unauthorized')
    // The hidden account keeps its email address reserved, so that it can be restored.
    expect(await server.guest.errorCode('POST', '/auth/register', ada)).toBe('email_taken')

    // 29 days after the deletion, so signing in still restores the account, along with its role in
    // the club and its place in the shared read.
    setClock('2025-04-01T12:00:00Z')
    const { caller: restored } = await signInOnPhone('/auth/login', { login: user.username, password: ada.password })
    expect(await restored.get(`/social/clubs/${clubId}?today=2025-04-01`))
      .toMatchObject({ members: [{ role: 'owner' }], current: { readers: [{}] } })
    await restored.post('/me/delete', { password: ada.password })
    // The second deletion starts a new period. 31 days have passed since then, so the job may
    // erase the account.
    setClock('2025-05-02T12:00:00Z')
    await runDueJobs(server.services)
    expect(await rows(server.db, sql`select id from users where ${eq(users.id, user.id)}`)).toEqual([])
    // Feedback outlives the account, but without the email address.
    expect(await server.db.select({ email: feedback.email, text: feedback.text }).from(feedback))
      .toEqual([{ email: null, text: 'More shelves' }])
    // Ada was the only member, so the club and its shared read are erased with her.
    expect([await server.db.$count(clubs), await server.db.$count(groupReads)]).toEqual([0, 0])
  })
})
