import { computed, onBeforeUnmount, ref } from 'vue'
import { importSources, type ImportSource } from '@contract/keys'
import type { ImportJob } from '@contract/records'
import { ApiError, isNotFound, isNetworkError, longTimeoutMs } from '@/core/api'
import { call } from '@/core/call'
import { ignoreApiError } from '@/core/faults'
import { latestOnly } from '@/core/latest'
import { useTranslate } from '@/i18n'
import { booksChanged, booksImported, changedElsewhere } from '@/stores/events'
import { useUiStore } from '@/stores/ui'
import { importAddCount, importPercent, importRetrySummary, looksLikeExport } from '@/utils/books/importChecks'
import { formatCount } from '@/utils/texts/numbers'

const whileMatching = 1000
/** Also while the server can't be reached. */
const whileRetrying = 5000

const isMatching = (job: ImportJob) => job.status === 'matching'
const isRetrying = (job: ImportJob) => job.status === 'retrying'

/** Of several jobs of a source, the first. */
const oneOfEachSource = (jobs: ImportJob[]) =>
  importSources.flatMap(source => jobs.find(job => job.source === source) ?? [])

/** When only the answer gets lost, the books are there all the same: a repeat adds nothing twice. */
async function commitJob({ id, found, review }: ImportJob): Promise<number> {
  const send = () => call('POST /imports/:id/commit', { params: { id }, timeoutMs: longTimeoutMs })
  const { added, updated } = await send().catch(async error => {
    if (!isNetworkError(error)) throw error
    const rest = await send()
    return rest.added + rest.updated ? rest : { added: importAddCount(found, review), updated: 0 }
  })
  return added + updated
}

/** The reader's imports, from the upload to the shelf. */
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

  const keep = (job: ImportJob) => { jobs.value = oneOfEachSource([job, ...jobs.value]) }
  /** Not when another file has taken its place meanwhile. */
  const renew = (job: ImportJob) => { if (jobs.value.some(({ id }) => id === job.id)) keep(job) }

  /** Whoever follows the jobs anew takes over: what is on its way to the one before no longer counts. */
  const takeOver = latestOnly()
  let isShown = true
  onBeforeUnmount(() => { isShown = false })

  /** Goes on through a loss of the connection, which is told once. */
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
        // The rest of an import that was added before came onto the shelves by itself.
        if (arrived > 0) showAddedToast(arrived)
        if (isFound || arrived > 0) return void changedElsewhere.trigger()
      } catch (error) {
        if (!isFollowing()) return
        // Another file has taken its place, from another device.
        if (isNotFound(error)) return void load()
        if (urgent && !isLost) ui.apiError(error)
        isLost = true
      }
    }
  }

  /** Whether it was added, nobody has heard yet. */
  let unclear: ImportJob | null = null

  /** An import that was added is no longer among those that the server has. */
  function clearUp(stored: ImportJob[]) {
    const job = unclear
    unclear = null
    if (job && !stored.some(({ id }) => id === job.id)) showAddedToast(importAddCount(job.found, job.review))
  }

  /** What the server has, and what was uploaded while it was asked. */
  async function load(committed: string[] = []) {
    const before = jobs.value.map(({ id }) => id)
    const told = await call('GET /imports').catch(ignoreApiError)
    if (told) clearUp(told)
    const stored = told ?? jobs.value.filter(({ id }) => !committed.includes(id))
    const isNew = (job: ImportJob) => !before.includes(job.id)
    jobs.value = oneOfEachSource([...jobs.value.filter(isNew), ...stored])
    void follow()
  }

  async function upload(source: ImportSource, csv: string) {
    const refuse = () => ui.toast('import.notExport', 'error', { source: t(`import.${source}`) })
    if (!looksLikeExport(csv, source)) return refuse()
    uploading.value = source
    try {
      keep(await call('POST /imports', { body: { source, csv } }))
      void follow()
    } catch (error) {
      // The server reads the columns one by one.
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

  /** Puts what was found on the shelves. Tells how many books changed there; null when something went wrong. */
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
      // What stands on the shelves now is not offered again. Nobody waits for that.
      void load(committed).then(() => { committing.value = false })
    }
  }

  void load()
  // Another window may have added the books. After a loss of the connection, what the server has was never asked for.
  changedElsewhere.on(() => { if (!committing.value) void load() })

  return {
    jobs, uploading, committing, retrying,
    found, review, missing, percent, matching, retries, toAdd, ready,
    upload, retry, commit, showAddedToast,
  }
}
