/*
 * Lets patches of one record overlap and settles them in either order, to check that the final
 * values don't depend on which response arrives first. Each patch goes through `begin`, and its
 * result goes through `resolve` or `reject`, always with the settings as they are at that moment.
 */
import { expect, test } from 'vitest'
import { OptimisticSequencer } from './optimisticSequencer'

interface Settings { theme: string, motion: boolean }

/** Patches settings as a store does: at once, and again when each patch succeeds or fails. */
function settingsWithPatches() {
  const sequencer = new OptimisticSequencer<Settings>()
  let settings: Settings = { theme: 'basis', motion: true }
  return {
    current: () => settings,
    patch(patch: Partial<Settings>) {
      // This must come before the patch is applied, since `before` is copied from the current
      // settings.
      const { id, before } = sequencer.begin(settings, patch)
      settings = { ...settings, ...patch }
      return {
        succeed: (answer: Partial<Settings>) => { settings = sequencer.resolve(id, settings, answer) },
        fail: () => { settings = sequencer.reject(id, settings, before) },
      }
    },
  }
}

const orders = ['first response first', 'last response first'] as const

test.for(orders)('the later of two changes wins: %s', order => {
  const { current, patch } = settingsWithPatches()
  const answers = [patch({ theme: 'cozy' }), patch({ theme: 'horror' })].map(({ succeed }, index) =>
    () => succeed({ theme: ['cozy', 'horror'][index], motion: true }))
  if (order === 'last response first') answers.reverse()
  answers.forEach(answer => answer())
  expect(current().theme).toBe('horror')
})

test.for(orders)('a failed change is rolled back to the one before it: %s', order => {
  const { current, patch } = settingsWithPatches()
  const [first, second] = [patch({ theme: 'cozy' }), patch({ theme: 'horror' })]
  const answers = [() => first.succeed({ theme: 'cozy' }), second.fail]
  if (order === 'last response first') answers.reverse()
  answers.forEach(answer => answer())
  expect(current().theme).toBe('cozy')
})

test.for(orders)('two failed changes restore the original settings: %s', order => {
  const { current, patch } = settingsWithPatches()
  // If the first patch fails first, the second still remembers `cozy` as the value to restore. The
  // sequencer replaces that with `basis`, so an unsaved theme doesn't come back.
  const answers = [patch({ theme: 'cozy' }).fail, patch({ theme: 'horror' }).fail]
  if (order === 'last response first') answers.reverse()
  answers.forEach(answer => answer())
  expect(current()).toEqual({ theme: 'basis', motion: true })
})

test('a response updates other settings, except for one with a pending change', () => {
  const { current, patch } = settingsWithPatches()
  const theme = patch({ theme: 'cozy' })
  patch({ motion: false })
  // The answer's `motion: true` is ignored while that patch is pending, but its `roman` replaces
  // the `cozy` that was sent.
  theme.succeed({ theme: 'roman', motion: true })
  expect(current()).toEqual({ theme: 'roman', motion: false })
})
