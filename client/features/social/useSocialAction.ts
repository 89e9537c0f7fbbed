import { useSocialStore } from '@/stores/social'
import { useAction } from '@/stores/useAction'

/** A button of a social page: what the server refuses is told in the words of these pages. */
export function useSocialAction<Input extends unknown[], Answer>(
  send: (...input: Input) => Promise<Answer>, done?: (answer: Answer, ...input: Input) => unknown,
) {
  const social = useSocialStore()
  return useAction(send, {
    done,
    explain(fault) {
      social.error(fault)
      return true
    },
  })
}
