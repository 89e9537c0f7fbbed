// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { createMixer } from './mixer'

/** Names of the sound files that are playing. */
let playing: Set<string>
/**
 * Holds the resolver of each mocked fetch under the sound's name, so that a test decides when and
 * in which order the files arrive.
 */
let files: Map<string, (response: Response) => void>

class Context {
  currentTime = 0
  destination = {}
  resume = async () => {}
  suspend = async () => {}
  close = async () => {}
  createGain = () => ({ gain: { cancelScheduledValues() {}, setValueCurveAtTime() {} }, connect() {} })
  /**
   * Returns the text of the response body, which `arrive` sets to the sound's name. The name then
   * serves as the buffer that `Source` adds to `playing`.
   */
  decodeAudioData = async (bytes: ArrayBuffer) => new TextDecoder().decode(bytes)
}

class Source {
  constructor(_: Context, private options: { buffer: string }) {}
  connect() {}
  start() { playing.add(this.options.buffer) }
  /**
   * Ignores the scheduled time, so a sound leaves `playing` as soon as its fade-out begins.
   */
  stop() { playing.delete(this.options.buffer) }
}

beforeEach(() => {
  playing = new Set()
  files = new Map()
  vi.stubGlobal('AudioContext', Context)
  vi.stubGlobal('AudioBufferSourceNode', Source)
  // Strips the folder and the extension: `/sounds/rain.m4a` becomes `rain`.
  vi.stubGlobal('fetch', (url: string) => new Promise(resolve => { files.set(url.replace(/^.*\/|\..*$/g, ''), resolve) }))
})

async function arrive(sound: string, status = 200) {
  files.get(sound)?.(new Response(sound, { status }))
  await flushPromises()
}

test('plays only the sound that was chosen last, and reports only its failure', async () => {
  const mixer = createMixer()
  const rain = mixer.play('rain')
  const fire = mixer.play('fire')
  await arrive('fire')
  // Fire is the newer choice, so this failure must not reject `rain`, or `Promise.all` would
  // throw.
  await arrive('rain', 404)
  await Promise.all([rain, fire])
  expect([...playing]).toEqual(['fire'])

  const again = mixer.play('rain')
  // Attach the expectation before the response arrives, or the rejection would have no handler
  // yet.
  const failure = expect(again).rejects.toThrow('404')
  await arrive('rain', 404)
  await failure
  expect([...playing]).toEqual([])

  const forest = mixer.play('forest')
  mixer.close()
  await arrive('forest')
  await forest
  expect([...playing], 'nothing starts after the page was left').toEqual([])
})
