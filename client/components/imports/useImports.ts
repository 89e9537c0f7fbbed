import { computed, onBeforeUnmount, ref } from 'vue'
import { importSources, type ImportSource } from '@contract/keys'
import type { ImportJob } from '@contract/records'
import { ApiError, isNotFound, isNetworkError, longTimeoutMs } from '@/core/api'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { ignoreApiError } from '@/core/logErrors'
import { useTranslate } from '@/i18n'
import { booksChanged, booksImported, refetchNeeded } from '@/stores/events'
import { useUiStore } from '@/stores/ui'
import { importAddCount, importPercent, importRetrySummary, looksLikeExport } from '@/utils/books/importChecks'
import { formatCount } from '@/utils/texts/numbers'

const matchingIntervalMs = 1000
/** Also used while the server is unreachable. */
const retryIntervalMs = 5000

const isMatching = (job: ImportJob) => job.status === 'matching'
const hasPendingRetry = (job: ImportJob) => job.status === 'retrying'

const sleep = (ms: number) => new Promise(resolve => { setTimeout(resolve, ms) })

/** Keeps only the first job of each source. */
const oneOfEachSource = (jobs: ImportJob[]) =>
  importSources.flatMap(source => jobs.find(job => job.source === source) ?? [])

/** Adds the books of an import. Retries once if the response is lost, since nothing is added twice. */
async function commitJob({ id, found, review }: ImportJob): Promise<number> {
  const sendCommit = async () => {
    const { added, updated } = await call('POST /imports/:id/commit', { params: { id }, timeoutMs: longTimeoutMs })
    return added + updated
  }
  try {
    return await sendCommit()
  } catch (error) {
    if (!isNetworkError(error)) throw error
    const remainingCount = await sendCommit()
    const wasFirstCommitReceived = remainingCount === 0
    return wasFirstCommitReceived ? importAddCount(found, review) : remainingCount
  }
}

/** Uploads import files, polls their progress and adds the books. */
export function useImports() {
  const { t, locale } = useTranslate()
  const ui = useUiStore()
  const jobs = ref<ImportJob[]>([])
  const uploading = ref<ImportSource | null>(null)
  const committing = ref(false)
  const retrying = ref(false)
  const checkedAt = ref(new Date())

  const sum = (count: 'total' | 'pending' | 'retrying' | 'found' | 'review' | 'missing') =>
    jobs.value.reduce((total, job) => total + job[count], 0)

  const found = computed(() => sum('found'))
  const review = computed(() => sum('review'))
  const missing = computed(() => sum('missing'))
  const percent = computed(() =>
    importPercent({ total: sum('total'), pending: sum('pending'), retrying: sum('retrying') }))
  const matching = computed(() => jobs.value.some(isMatching))
  const retries = computed(() => importRetrySummary(jobs.value, checkedAt.value))
  const toAdd = computed(() => importAddCount(found.value, review.value))
  const ready = computed(() => jobs.value.length > 0 && !matching.value)

  const showAddedToast = (count: number) =>
    ui.toast('import.added', 'info', { n: formatCount(count, locale.value), count })

  const addJob = (job: ImportJob) => { jobs.value = oneOfEachSource([job, ...jobs.value]) }
  /** Updates a job, unless another file has replaced it meanwhile. */
  const updateJob = (job: ImportJob) => { if (jobs.value.some(({ id }) => id === job.id)) addJob(job) }

  /** Starting a call makes `isNewest()` return false for all earlier ones, so it also stops their polling. */
  const startNewestCall = latestOnly()
  const stopPolling = () => { startNewestCall() }
  let isShown = true
  onBeforeUnmount(() => { isShown = false })

  /** Polls the jobs until they are done. Continues after a lost connection, and reports the loss once. */
  async function pollJobs() {
    const isNewest = startNewestCall()
    const isPolling = () => isShown && isNewest()
    const changes = { hasFinishedRetry: false, addedCount: 0 }
    let isOffline = false
    while (isPolling()) {
      const openJobs = jobs.value.filter(job => isMatching(job) || hasPendingRetry(job))
      if (openJobs.length === 0) return
      const isReaderWaiting = openJobs.some(isMatching)
      await sleep(isReaderWaiting && !isOffline ? matchingIntervalMs : retryIntervalMs)
      try {
        await reloadJobs(openJobs, changes, isPolling)
        isOffline = false
        if (!isPolling()) return
        if (changes.addedCount > 0) showAddedToast(changes.addedCount)
        const haveBooksChanged = changes.hasFinishedRetry || changes.addedCount > 0
        if (haveBooksChanged) return void refetchNeeded.trigger() // This also reloads and polls the jobs.
      } catch (error) {
        if (!isPolling()) return
        if (isNotFound(error)) return void load() // The file was replaced on another device.
        if (isReaderWaiting && !isOffline) ui.apiError(error)
        isOffline = true
      }
    }
  }

  /** Adds what the server has done meanwhile to `changes`, which must outlast a request that fails. */
  async function reloadJobs(
    openJobs: ImportJob[], changes: { hasFinishedRetry: boolean, addedCount: number }, isPolling: () => boolean,
  ) {
    for (const previousJob of openJobs) {
      if (!isPolling()) return
      const job = await call('GET /imports/:id', { params: { id: previousJob.id } })
      if (isPolling()) updateJob(job)
      changes.hasFinishedRetry ||= hasPendingRetry(previousJob) && job.status === 'ready'
      const [remainingBefore, remainingNow] = [previousJob.total, job.total]
      changes.addedCount += remainingBefore - remainingNow
    }
    checkedAt.value = new Date()
  }

  /** Import that may have been added, although no response has arrived. */
  let unconfirmedJob: ImportJob | null = null

  /** Reports an unconfirmed import as added if the server no longer lists it. */
  function reportUnconfirmedJob(storedJobs: ImportJob[]) {
    const job = unconfirmedJob
    unconfirmedJob = null
    const wasAdded = job && !storedJobs.some(({ id }) => id === job.id)
    if (wasAdded) showAddedToast(importAddCount(job.found, job.review))
  }

  /** Loads the imports, and keeps files that were uploaded meanwhile. */
  async function load({ justCommitted = [] }: { justCommitted?: string[] } = {}) {
    const idsBefore = jobs.value.map(({ id }) => id)
    const loadedJobs = await call('GET /imports').catch(ignoreApiError)
    if (loadedJobs) reportUnconfirmedJob(loadedJobs)
    const uncommittedJobs = jobs.value.filter(({ id }) => !justCommitted.includes(id))
    const uploadedMeanwhile = jobs.value.filter(({ id }) => !idsBefore.includes(id))
    jobs.value = oneOfEachSource([...uploadedMeanwhile, ...loadedJobs ?? uncommittedJobs])
    void pollJobs()
  }

  async function upload(source: ImportSource, csv: string) {
    const showWrongFile = () => ui.toast('import.notExport', 'error', { source: t(`import.${source}`) })
    if (!looksLikeExport(csv, source)) return showWrongFile()
    uploading.value = source
    try {
      addJob(await call('POST /imports', { body: { source, csv } }))
      void pollJobs()
    } catch (error) {
      const hasWrongColumns = error instanceof ApiError && error.code === 'invalid_body'
      if (hasWrongColumns) showWrongFile()
      else ui.apiError(error)
    } finally {
      uploading.value = null
    }
  }

  async function retry() {
    retrying.value = true
    stopPolling()
    try {
      for (const { id } of jobs.value.filter(hasPendingRetry)) {
        updateJob(await call('POST /imports/:id/retry', { params: { id } }))
      }
      checkedAt.value = new Date()
    } catch (error) {
      ui.apiError(error)
    } finally {
      retrying.value = false
      void pollJobs()
    }
  }

  /** Adds or updates the found books. Returns their number, or null after an error. */
  async function commit(): Promise<number | null> {
    committing.value = true
    stopPolling()
    const committedIds: string[] = []
    try {
      let count = 0
      const committableJobs = jobs.value.filter(job => job.status === 'ready' || hasPendingRetry(job))
      for (const job of committableJobs) {
        count += await commitJob(job).catch(error => {
          if (isNetworkError(error)) unconfirmedJob = job
          throw error
        })
        committedIds.push(job.id)
      }
      return count
    } catch (error) {
      ui.apiError(error)
      return null
    } finally {
      void booksChanged.trigger()
      void booksImported.trigger()
      // Reload in the background, so that added books aren't offered again.
      void load({ justCommitted: committedIds }).then(() => { committing.value = false })
    }
  }

  void load()
  // Another window may have added the books, or the first request may have failed.
  refetchNeeded.on(() => { if (!committing.value) void load() })

  return {
    jobs, uploading, committing, retrying,
    found, review, missing, percent, matching, retries, toAdd, ready,
    upload, retry, commit, showAddedToast,
  }
}
