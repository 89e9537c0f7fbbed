import { expect, test } from 'vitest'
import { OptimisticSequencer } from './optimisticSequencer'

interface Settings { theme: string, motion: boolean }

/** Settings as a store keeps them: patched at once, then mended by what becomes of each patch. */
function settingsWithPatches() {
  const sequencer = new OptimisticSequencer<Settings>()
  let settings: Settings = { theme: 'basis', motion: true }
  return {
    current: () => settings,
    patch(patch: Partial<Settings>) {
      const { id, before } = sequencer.begin(settings, patch)
      settings = { ...settings, ...patch }
      return {
        succeed: (answer: Partial<Settings>) => { settings = sequencer.resolve(id, settings, answer) },
        fail: () => { settings = sequencer.reject(id, settings, before) },
      }
    },
  }
}

const orders = ['first answer first', 'last answer first'] as const

test.for(orders)('of two changes the last one counts: %s', order => {
  const { current, patch } = settingsWithPatches()
  const answers = [patch({ theme: 'cozy' }), patch({ theme: 'horror' })].map(({ succeed }, index) =>
    () => succeed({ theme: ['cozy', 'horror'][index], motion: true }))
  if (order === 'last answer first') answers.reverse()
  answers.forEach(answer => answer())
  expect(current().theme).toBe('horror')
})

test.for(orders)('a failed change leaves the one before it: %s', order => {
  const { current, patch } = settingsWithPatches()
  const [first, second] = [patch({ theme: 'cozy' }), patch({ theme: 'horror' })]
  const answers = [() => first.succeed({ theme: 'cozy' }), second.fail]
  if (order === 'last answer first') answers.reverse()
  answers.forEach(answer => answer())
  expect(current().theme).toBe('cozy')
})

test.for(orders)('when both fail, all is as it was: %s', order => {
  const { current, patch } = settingsWithPatches()
  const answers = [patch({ theme: 'cozy' }).fail, patch({ theme: 'horror' }).fail]
  if (order === 'last answer first') answers.reverse()
  answers.forEach(answer => answer())
  expect(current()).toEqual({ theme: 'basis', motion: true })
})

test('an answer brings news of other settings, but not of one that is being changed', () => {
  const { current, patch } = settingsWithPatches()
  const theme = patch({ theme: 'cozy' })
  patch({ motion: false })
  theme.succeed({ theme: 'roman', motion: true })
  expect(current()).toEqual({ theme: 'roman', motion: false })
})
