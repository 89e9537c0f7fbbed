import type { Instant, LoginSession } from '@contract/records'
import { useTranslate } from '@/i18n'
import { daysSince, deviceLabel } from '../labels'

/** How sessions are named, and how long ago something was. */
export function useLoginSessionTexts() {
  const { t } = useTranslate()

  const deviceName = ({ label }: LoginSession) => deviceLabel(label, t('account.on')) || t('account.browser')
  function ago(time: Instant) {
    const days = daysSince(time)
    // Its cases are today, yesterday, and any day before.
    return t('account.changedAgo', { n: days }, Math.min(days, 2))
  }
  return { deviceName, ago }
}
