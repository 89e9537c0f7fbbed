/*
 * Collects a report with its kind, text, optional device details and screenshots, and posts it as
 * one request. `send` takes a snapshot of text and pictures and passes it through the action to
 * `onSuccess`, which can so tell what was sent from what was added since. On a wide screen the
 * form stays open and is emptied; on others the reader goes back to the settings.
 */
import { computed, ref } from 'vue'
import { useRouter } from 'vue-router'
import type { FeedbackKind } from '@contract/keys'
import { call } from '@/core/call'
import { runtimeConfig } from '@/core/runtimeConfig'
import { restoreAfterSignIn } from '@/stores/restoreAfterSignIn'
import { useUiStore } from '@/stores/ui'
import { useAction } from '@/stores/useAction'
import { useScreenClass } from '@/utils/browser/screenClass'
import { deviceDetails } from './deviceDetails'
import { useScreenshots } from './useScreenshots'

const restoreTextAfterSignIn = restoreAfterSignIn<string>()

/** Form for reporting a fault or an idea. */
export function useFeedback() {
  const ui = useUiStore()
  const router = useRouter()
  const screenClass = useScreenClass()

  const kind = ref<FeedbackKind>('bug')
  const text = ref('')
  restoreTextAfterSignIn(text)
  const includeDevice = ref(true)
  // Worked out even if the reader leaves it out; `includeDevice` decides at sending whether it or
  // null goes along.
  const device = deviceDetails(navigator.userAgent, runtimeConfig().public.build.gitCommit)
  const screenshots = useScreenshots()

  const { busy, run: sendFeedback } = useAction(async (sentText: string, sentShots: string[]) => {
    await call('POST /feedback', {
      body: {
        kind: kind.value,
        text: sentText.trim(),
        includeDevice: includeDevice.value,
        device: includeDevice.value ? device : null,
        screenshots: sentShots,
      },
    })
    ui.toast('feedback.thanks', 'info')
  }, {
    // `sentText` is the untrimmed text, so the comparison below also holds when the reader typed
    // spaces around it.
    onSuccess(_, sentText, sentShots) {
      const isSeparatePage = screenClass.value !== 'wide'
      if (isSeparatePage) return router.push('/settings')
      // Keep text and pictures that were added during the call, for the next report.
      if (text.value === sentText) text.value = ''
      // With A and B sent and C added meanwhile, only C stays.
      screenshots.shots.value = screenshots.shots.value.filter(shot => !sentShots.includes(shot))
    },
  })

  const canSend = computed(() => text.value.trim() !== '')
  // The array is copied because `add` and `remove` change the original in place, which would alter
  // the snapshot during the call.
  const send = () => { if (canSend.value) void sendFeedback(text.value, [...screenshots.shots.value]) }

  return { kind, text, includeDevice, device, screenshots, busy, canSend, send }
}
