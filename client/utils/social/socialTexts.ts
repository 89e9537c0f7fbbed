import { dynamicKey, type MessageKey } from '@/locales/keys'

/** Error codes with special texts for friends and shared reads. */
export const socialErrorCodes = [
  'not_friends', 'topic_locked', 'not_finished', 'invalid_message', 'invalid_friends', 'invalid_chapters',
  'invalid_pace', 'invalid_name', 'invalid_options', 'poll_closed', 'not_owner', 'self_friend', 'too_long',
  'cannot_block_self', 'too_many', 'invalid_recipients', 'invalid_members', 'invalid_topic',
] as const

/** Returns the translation key of the message for a failed call. */
export function socialErrorKey(error: unknown): MessageKey {
  const code = (error as { code?: string } | null)?.code ?? 'unknown'
  return dynamicKey(socialErrorCodes.some(known => known === code) ? `social.errors.${code}` : `errors.${code}`)
}

export function inviteBadgeText(invites: number): string {
  if (invites <= 0) return ''
  return invites > 9 ? '9+' : String(invites)
}
