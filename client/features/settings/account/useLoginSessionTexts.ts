import type { Instant, LoginSession } from '@contract/records'
import { useTranslate } from '@/i18n'
import { daysSince, deviceLabel } from '../labels'

/** Names of login sessions, and texts such as "changed yesterday". */
export function useLoginSessionTexts() {
  const { t } = useTranslate()

  const deviceName = ({ label }: LoginSession) => deviceLabel(label, t('account.on')) || t('account.browser')
  function ago(time: Instant) {
    const days = daysSince(time)
    // The text has three forms: today, yesterday and earlier.
    const pluralForm = Math.min(days, 2)
    return t('account.changedAgo', { n: days }, pluralForm)
  }
  return { deviceName, ago }
}
