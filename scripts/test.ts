import { spawn, type ChildProcess } from 'node:child_process'
import { rmSync } from 'node:fs'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

// `npm test` runs all checks in parallel, then the end-to-end tests, which need the whole machine. `npm run lint`,
// `typecheck`, `test:unit` and `test:e2e` run one part each. All but `typecheck` also take files and folders.

const [part, ...args] = process.argv.slice(2)

const reportFolder = await mkdtemp(join(tmpdir(), 'ruvo-tests-'))
const runningTools = new Set<ChildProcess>()
process.once('exit', () => {
  runningTools.forEach(killProcessGroup)
  rmSync(reportFolder, { recursive: true, force: true })
})

let passedCount = 0
let failedCount = 0

switch (part) {
  case 'lint': await lintFiles(); break
  case 'typecheck': await checkAllTypes(); break
  case 'unit': await runUnitTests(); break
  case 'e2e': await runEndToEndTests(); break
  case undefined:
    await Promise.all([lintFiles(), checkAllTypes(), runUnitTests()])
    await runEndToEndTests()
    break
  default:
    console.error('npm test always runs everything. For the tests of a folder: npm run test:unit -- client/core')
    process.exit(1)
}

if (passedCount || failedCount) console.log(`\n${passedCount} passed, ${failedCount} failed`)
process.exit(failedCount ? 1 : 0)

async function check(title: string, ...command: string[]) {
  if (!await runTool(title, command)) failedCount++
}

function lintFiles() {
  return check('Lint', 'eslint', '--cache', '--cache-location', 'node_modules/.cache/eslint', ...args)
}

async function checkAllTypes() {
  await Promise.all([
    checkTypes('client', 'vue-tsc', 'client'),
    checkTypes('server', 'tsc', '.'),
    checkTypes('end-to-end tests', 'tsc', 'tests'),
  ])
}

function checkTypes(name: string, compiler: string, project: string) {
  const cacheOptions = ['--incremental', '--tsBuildInfoFile', `node_modules/.cache/${name}.tsbuildinfo`]
  return check(`Types of the ${name}`, compiler, '--noEmit', '-p', project, ...cacheOptions)
}

async function runUnitTests() {
  countTests(await runVitest('Unit tests', '!e2e', args))
}

/** Runs the end-to-end tests. Files with failures run again, since parallel tests can overload the machine. */
async function runEndToEndTests() {
  const firstReport = await runVitest('End-to-end tests', 'e2e', args)
  const failedFiles = firstReport.testResults.filter(({ status }) => status === 'failed')
  if (!failedFiles.length) return countTests(firstReport)

  const testsToRepeat = failedFiles.flatMap(({ assertionResults }) => assertionResults)
  passedCount += firstReport.numPassedTests - testsToRepeat.filter(({ status }) => status === 'passed').length
  countTests(await runVitest('End-to-end tests, the failed files again', 'e2e', failedFiles.map(({ name }) => name)))
}

function countTests({ numPassedTests, numFailedTests }: Report) {
  passedCount += numPassedTests
  failedCount += numFailedTests
}

async function runVitest(title: string, project: string, files: string[]): Promise<Report> {
  const reportFile = join(reportFolder, `${project}.json`)
  await rm(reportFile, { force: true })
  const succeeded = await runTool(title, [
    'vitest', 'run', ...files, '--project', project, '--silent=passed-only',
    '--reporter=default', '--reporter=json', `--outputFile.json=${reportFile}`,
  ])
  const { numPassedTests = 0, numFailedTests = 0, testResults = [] }
    = await readFile(reportFile, 'utf8').then(JSON.parse, () => ({})) as Partial<Report>
  // A test file that fails to load reports no failed tests, so count at least one.
  return { numPassedTests, numFailedTests: Math.max(numFailedTests, succeeded ? 0 : 1), testResults }
}

interface Report {
  numPassedTests: number
  numFailedTests: number
  testResults: { name: string, status: string, assertionResults: { status: string }[] }[]
}

/** Runs a tool, and prints its output only after a failure, so that parallel outputs don't mix. */
async function runTool(title: string, [tool = '', ...options]: string[]): Promise<boolean> {
  const startedAt = performance.now()
  const child = spawn(join('node_modules/.bin', tool), options, { stdio: ['ignore', 'pipe', 'pipe'], detached: true })
  runningTools.add(child)
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', text => { output += text })
  const exitCode = await new Promise(resolve => { child.once('close', resolve).once('error', resolve) })
  killProcessGroup(child)
  runningTools.delete(child)

  const succeeded = exitCode === 0
  const seconds = ((performance.now() - startedAt) / 1000).toFixed(1)
  console.log(`${succeeded ? 'ok    ' : 'FAILED'} ${title} (${seconds} s)`)
  if (!succeeded) console.log(output)
  return succeeded
}

/** Ends processes that a tool has left running. */
function killProcessGroup({ pid }: ChildProcess) {
  try {
    if (pid) process.kill(-pid, 'SIGKILL')
  } catch {
    // The processes have ended already.
  }
}
