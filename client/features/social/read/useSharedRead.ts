import { computed, onMounted, ref, watch, type Ref } from 'vue'
import { useRouter } from 'vue-router'
import type { Id } from '@contract/records'
import { isNotFound } from '@/core/api'
import { useLiveStream } from '@/core/liveStream'
import { ignoreApiError } from '@/core/logErrors'
import { useAutoRefetch } from '@/stores/autoRefetch'
import { useSharedReadsStore } from '@/stores/sharedReads'
import { useSocialStore } from '@/stores/social'
import { useUiStore } from '@/stores/ui'
import { needsStopChoice } from '@/utils/social/sharedReads'
import { useSocialAction } from '../useSocialAction'

/** A shared read, and what the reader can do with it. */
export function useSharedRead(id: Id) {
  const router = useRouter()
  const social = useSocialStore()
  const groupReads = useSharedReadsStore()
  const { read, failed, gone, leaving, load } = useReadRecord(id)

  const joined = computed(() => read.value?.myStatus === 'joined')
  const isInvited = computed(() => read.value?.myStatus === 'invited')
  /** Whether all others have stopped, so that the reader must choose between stopping and reading alone. */
  const mustChooseToStop = computed(() => !!read.value && needsStopChoice(read.value.card))

  // Shared reads of a club are shown on the club's page, so redirect there.
  watch(() => read.value?.card, card => {
    if (card?.kind === 'club' && card.clubId) void router.replace(`/buddy/club/${card.clubId}`)
  }, { immediate: true })

  const join = useSocialAction(() => groupReads.join(id), () => {
    // The home and friends pages also show this shared read.
    social.load().catch(ignoreApiError)
    return load()
  })

  const leaveActions = useLeaveActions(id, leaving)

  return { read, joined, isInvited, mustChooseToStop, failed, gone, leaving, load, join, ...leaveActions }
}

/** The ways to leave a shared read. They differ in what is shown afterwards. */
function useLeaveActions(id: Id, leaving: Ref<boolean>) {
  const router = useRouter()
  const ui = useUiStore()
  const social = useSocialStore()
  const groupReads = useSharedReadsStore()

  async function leave() {
    leaving.value = true
    try {
      await groupReads.leave(id)
    } catch (error) {
      leaving.value = false
      throw error
    }
    social.load().catch(ignoreApiError)
  }
  const leaveRead = useSocialAction(leave, () => router.replace('/buddy'))
  const leaveAfterOthersStopped = useSocialAction(leave, () => {
    ui.toast('social.stop.left', 'info')
    return router.replace('/buddy')
  })
  const leaveAndReadAlone = useSocialAction(async () => {
    // Keep the book, because a live event may remove the shared read before the call returns.
    const book = groupReads.reads[id]?.card.book
    await leave()
    return book
  }, book => {
    ui.toast('social.stop.aloneDone', 'info', { title: book?.title })
    return router.replace(`/book/${book?.id}`)
  })

  return { leaveRead, leaveAfterOthersStopped, leaveAndReadAlone }
}

/** Loads a shared read, and keeps it current while its page is open. */
function useReadRecord(id: Id) {
  const social = useSocialStore()
  const groupReads = useSharedReadsStore()

  const read = computed(() => groupReads.reads[id])
  const failed = ref(false)
  const gone = ref(false)
  /** Whether the reader is leaving the shared read. Updates are ignored then. */
  const leaving = ref(false)

  async function tryToLoad(reportError: (error: unknown) => void) {
    if (leaving.value) return
    try {
      await groupReads.load(id)
      failed.value = false
    } catch (error) {
      const isCachedReadShown = !!read.value
      if (isCachedReadShown) return reportError(error)
      failed.value = true
      gone.value = isNotFound(error)
    }
  }
  function load() {
    failed.value = false
    return tryToLoad(social.error)
  }
  onMounted(load)

  const refresh = () => tryToLoad(ignoreApiError)
  useAutoRefetch(refresh)
  useLiveStream({
    message: message => { if (message.groupReadId === id) void refresh() },
    update: changedId => { if (!changedId || changedId === id) void refresh() },
  })

  return { read, failed, gone, leaving, load }
}
