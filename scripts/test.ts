import { spawn, type ChildProcess } from 'node:child_process'
import { rmSync } from 'node:fs'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

// `npm test` runs all checks in parallel, then the end-to-end tests, which need the whole machine. `npm run lint`,
// `typecheck`, `test:unit` and `test:e2e` run one part each. All but `typecheck` also take files and folders.

const [part, ...args] = process.argv.slice(2)

const reports = await mkdtemp(join(tmpdir(), 'ruvo-tests-'))
const running = new Set<ChildProcess>()
process.once('exit', () => {
  running.forEach(endGroup)
  rmSync(reports, { recursive: true, force: true })
})

let passed = 0
let failed = 0

const lint = () => check('Lint', 'eslint', '--cache', '--cache-location', 'node_modules/.cache/eslint', ...args)
const typecheck = () => Promise.all([
  types('client', 'vue-tsc', 'client'),
  types('server', 'tsc', '.'),
  types('end-to-end tests', 'tsc', 'tests'),
])
const unit = () => tests('Unit tests', '!e2e')
const e2e = () => tests('End-to-end tests', 'e2e')

switch (part) {
  case 'lint': await lint(); break
  case 'typecheck': await typecheck(); break
  case 'unit': await unit(); break
  case 'e2e': await e2e(); break
  case undefined:
    await Promise.all([lint(), typecheck(), unit()])
    await e2e()
    break
  default:
    console.error('npm test always runs everything. For the tests of a folder: npm run test:unit -- client/core')
    process.exit(1)
}

if (passed || failed) console.log(`\n${passed} passed, ${failed} failed`)
process.exit(failed ? 1 : 0)

/** Runs a check. Only failed checks are counted. */
async function check(title: string, ...command: string[]) {
  if (!await run(title, command)) failed++
}

/** Checks types incrementally. */
function types(part: string, compiler: string, project: string) {
  const memory = ['--incremental', '--tsBuildInfoFile', `node_modules/.cache/${part}.tsbuildinfo`]
  return check(`Types of the ${part}`, compiler, '--noEmit', '-p', project, ...memory)
}

async function tests(title: string, project: string) {
  let report = await runTests(title, project, args)
  const lost = report.testResults.filter(({ status }) => status === 'failed')
  if (project === 'e2e' && lost.length) {
    // Parallel tests can overload the machine until a browser times out, so run the failed ones again.
    passed += report.numPassedTests - lost.flatMap(({ assertionResults }) => assertionResults)
      .filter(({ status }) => status === 'passed').length
    report = await runTests(`${title}, those that failed once more`, project, lost.map(({ name }) => name))
  }
  passed += report.numPassedTests
  failed += report.numFailedTests
}

async function runTests(title: string, project: string, only: string[]): Promise<Report> {
  const file = join(reports, `${project}.json`)
  await rm(file, { force: true })
  const sound = await run(title, [
    'vitest', 'run', ...only, '--project', project, '--silent=passed-only',
    '--reporter=default', '--reporter=json', `--outputFile.json=${file}`,
  ])
  const { numPassedTests = 0, numFailedTests = 0, testResults = [] }
    = await readFile(file, 'utf8').then(JSON.parse, () => ({})) as Partial<Report>
  // A test file that fails to load reports no failed tests, so count at least one.
  return { numPassedTests, numFailedTests: Math.max(numFailedTests, sound ? 0 : 1), testResults }
}

interface Report {
  numPassedTests: number
  numFailedTests: number
  testResults: { name: string, status: string, assertionResults: { status: string }[] }[]
}

/** Runs a tool, and prints its output only after a failure, so that parallel outputs don't mix. */
async function run(title: string, [tool = '', ...options]: string[]): Promise<boolean> {
  const started = performance.now()
  const child = spawn(join('node_modules/.bin', tool), options, { stdio: ['ignore', 'pipe', 'pipe'], detached: true })
  running.add(child)
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', text => { output += text })
  const code = await new Promise(resolve => { child.once('close', resolve).once('error', resolve) })
  endGroup(child)
  running.delete(child)

  const sound = code === 0
  console.log(`${sound ? 'ok    ' : 'FAILED'} ${title} (${((performance.now() - started) / 1000).toFixed(1)} s)`)
  if (!sound) console.log(output)
  return sound
}

/** Ends processes that a tool has left running. */
function endGroup({ pid }: ChildProcess) {
  try {
    if (pid) process.kill(-pid, 'SIGKILL')
  } catch {
    // All have ended already.
  }
}
