import { computed, onBeforeUnmount, ref } from 'vue'
import { importSources, type ImportSource } from '@contract/keys'
import type { ImportJob } from '@contract/records'
import { ApiError, isNotFound, isNetworkError, longTimeoutMs } from '@/core/api'
import { call } from '@/core/call'
import { latestOnly } from '@/core/latest'
import { ignoreApiError } from '@/core/logErrors'
import { useTranslate } from '@/i18n'
import { booksChanged, booksImported, changedElsewhere } from '@/stores/events'
import { useUiStore } from '@/stores/ui'
import { importAddCount, importPercent, importRetrySummary, looksLikeExport } from '@/utils/books/importChecks'
import { formatCount } from '@/utils/texts/numbers'

const whileMatching = 1000
/** Also used while the server is unreachable. */
const whileRetrying = 5000

const isMatching = (job: ImportJob) => job.status === 'matching'
const isRetrying = (job: ImportJob) => job.status === 'retrying'

/** Keeps only the first job of each source. */
const oneOfEachSource = (jobs: ImportJob[]) =>
  importSources.flatMap(source => jobs.find(job => job.source === source) ?? [])

/** Adds the books of an import. Retries once if the response is lost, since nothing is added twice. */
async function commitJob({ id, found, review }: ImportJob): Promise<number> {
  const send = () => call('POST /imports/:id/commit', { params: { id }, timeoutMs: longTimeoutMs })
  const { added, updated } = await send().catch(async error => {
    if (!isNetworkError(error)) throw error
    const rest = await send()
    return rest.added + rest.updated ? rest : { added: importAddCount(found, review), updated: 0 }
  })
  return added + updated
}

/** Uploads import files, follows their progress and adds the books. */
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
  const renew = (job: ImportJob) => { if (jobs.value.some(({ id }) => id === job.id)) addJob(job) }

  /** Starts following the jobs again, and ignores pending responses of the previous round. */
  const takeOver = latestOnly()
  let isShown = true
  onBeforeUnmount(() => { isShown = false })

  /** Polls the jobs until they are done. Continues after a lost connection, and reports it once. */
  async function follow() {
    const isNewest = takeOver()
    const isFollowing = () => isShown && isNewest()
    let isLost = false
    while (isFollowing()) {
      const open = jobs.value.filter(job => isMatching(job) || isRetrying(job))
      if (open.length === 0) return
      const urgent = open.some(isMatching)
      let [isFound, arrived] = [false, 0]
      await new Promise(resolve => { setTimeout(resolve, urgent && !isLost ? whileMatching : whileRetrying) })
      try {
        for (const before of open) {
          if (!isFollowing()) return
          const job = await call('GET /imports/:id', { params: { id: before.id } })
          if (isFollowing()) renew(job)
          isFound ||= isRetrying(before) && job.status === 'ready'
          arrived += before.total - job.total
        }
        isLost = false
        checkedAt.value = new Date()
        if (!isFollowing()) return
        // The server has added the rest of an earlier import.
        if (arrived > 0) showAddedToast(arrived)
        if (isFound || arrived > 0) return void changedElsewhere.trigger()
      } catch (error) {
        if (!isFollowing()) return
        // Another device has replaced the file.
        if (isNotFound(error)) return void load()
        if (urgent && !isLost) ui.apiError(error)
        isLost = true
      }
    }
  }

  /** Import that may have been added, although no response has arrived. */
  let unclear: ImportJob | null = null

  /** Reports a lost import as added if the server no longer lists it. */
  function clearUp(stored: ImportJob[]) {
    const job = unclear
    unclear = null
    if (job && !stored.some(({ id }) => id === job.id)) showAddedToast(importAddCount(job.found, job.review))
  }

  /** Loads the imports, and keeps files that were uploaded meanwhile. */
  async function load(committed: string[] = []) {
    const before = jobs.value.map(({ id }) => id)
    const answer = await call('GET /imports').catch(ignoreApiError)
    if (answer) clearUp(answer)
    const stored = answer ?? jobs.value.filter(({ id }) => !committed.includes(id))
    const isNew = (job: ImportJob) => !before.includes(job.id)
    jobs.value = oneOfEachSource([...jobs.value.filter(isNew), ...stored])
    void follow()
  }

  async function upload(source: ImportSource, csv: string) {
    const refuse = () => ui.toast('import.notExport', 'error', { source: t(`import.${source}`) })
    if (!looksLikeExport(csv, source)) return refuse()
    uploading.value = source
    try {
      addJob(await call('POST /imports', { body: { source, csv } }))
      void follow()
    } catch (error) {
      // The server checks the columns.
      if (error instanceof ApiError && error.code === 'invalid_body') refuse()
      else ui.apiError(error)
    } finally {
      uploading.value = null
    }
  }

  async function retry() {
    retrying.value = true
    takeOver()
    try {
      for (const { id } of jobs.value.filter(isRetrying)) {
        renew(await call('POST /imports/:id/retry', { params: { id } }))
      }
      checkedAt.value = new Date()
    } catch (error) {
      ui.apiError(error)
    } finally {
      retrying.value = false
      void follow()
    }
  }

  /** Adds the books that were found. Returns how many have changed, or null after an error. */
  async function commit(): Promise<number | null> {
    committing.value = true
    takeOver()
    const committed: string[] = []
    try {
      let count = 0
      for (const job of jobs.value.filter(each => each.status === 'ready' || isRetrying(each))) {
        count += await commitJob(job).catch(error => {
          if (isNetworkError(error)) unclear = job
          throw error
        })
        committed.push(job.id)
      }
      return count
    } catch (error) {
      ui.apiError(error)
      return null
    } finally {
      void booksChanged.trigger()
      void booksImported.trigger()
      // Reload in the background, so that added books aren't offered again.
      void load(committed).then(() => { committing.value = false })
    }
  }

  void load()
  // Another window may have added the books, or the first request may have failed.
  changedElsewhere.on(() => { if (!committing.value) void load() })

  return {
    jobs, uploading, committing, retrying,
    found, review, missing, percent, matching, retries, toAdd, ready,
    upload, retry, commit, showAddedToast,
  }
}
