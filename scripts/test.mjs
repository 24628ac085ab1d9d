/**
 * Everything that has to hold: types, lint and form, the tests of the parts, then the whole application.
 * `npm test -- NAME…` runs only the tests with one of these names in their path, once, on what is built from the sources
 * as they are.
 */
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { relative } from 'node:path'
import { check } from './check.mjs'
import { installPackages } from './setup/installPackages.mjs'
import { prepare } from './setup/prepare.mjs'
import { provideFirefox } from './setup/provideFirefox.mjs'
import { provideTestDesktop } from './setup/provideTestDesktop.mjs'
import { root } from './setup/root.mjs'
import { run } from './setup/run.mjs'
import { runCommand } from './setup/runCommand.mjs'

const names = process.argv.slice(2)
const application = ['--config', 'tests/vitest.config.ts']
/** Those that failed first and passed when they were repeated. */
const unsteady = []

// What is random takes the same course when it is run again, so that a true fault does not pass the second time.
process.env.VELNOR_FAULTS_SEED ??= String(Math.floor(Math.random() * 2 ** 31))

await runCommand(async () => {
  if (names.length > 0) return runNamed()
  await installPackages()
  // Lint takes one core for minutes, and the tests of the parts the others. Build and browsers are needed only after them.
  const checked = check()
  const [parts] = await Promise.all([runTwice('parts', []), provideApplication()])
  const results = [parts, await runTwice('application', application), await checked]
  const sum = name => results.reduce((total, result) => total + result[name], 0)
  if (unsteady.length > 0) console.log(`\nFailed first, and passed when repeated:\n${unsteady.join('\n')}`)
  console.log(`\n${sum('passed')} passed, ${sum('failed')} failed`)
  return sum('failed') > 0 ? 1 : 0
})

async function provideApplication() {
  await prepare()
  await provideTestDesktop()
  await provideFirefox()
}

async function runNamed() {
  await prepare()
  const args = ['--passWithNoTests', ...names]
  const results = [await runTests('parts', args), await runTests('application', [...application, ...args])]
  const isNone = results.every(({ files }) => files === 0)
  if (isNone) console.error(`\nNo test has ${names.join(' or ')} in its path.`)
  return isNone || results.some(({ failed }) => failed > 0) ? 1 : 0
}

/**
 * A machine that is busy with other work can hold up a test for longer than it waits. So the files that failed are run
 * once more, one after the other: a fault fails again. What does not is told at the end, since it may be a fault too.
 */
async function runTwice(name, args) {
  const first = await runTests(name, args)
  if (first.failedFiles.length === 0) return first

  console.log(`\nOnce more, one after the other:\n${first.failedFiles.join('\n')}`)
  const second = await runTests(`${name}-again`, [...args, '--no-file-parallelism', ...first.failedFiles])
  for (const [test, message] of first.failures) {
    if (!second.failures.has(test)) unsteady.push(`${test}\n  ${message}`)
  }
  return { passed: first.passed + second.passed, failed: second.failed }
}

/** How many tests passed and failed. Those that passed in a file with a failure are not counted. */
async function runTests(name, args) {
  const report = `${root}/.cache/tests-${name}.json`
  mkdirSync(`${root}/.cache`, { recursive: true })
  rmSync(report, { force: true })

  const vitest = [process.execPath, `${root}/node_modules/vitest/vitest.mjs`, 'run']
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const isGood = await run([...vitest, ...args, ...reporters]).then(
    () => true,
    () => false,
  )
  const { testResults, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
  const [good, bad] = ['passed', 'failed'].map(status => testResults.filter(file => file.status === status))
  return {
    files: testResults.length,
    passed: good.flatMap(file => file.assertionResults).filter(test => test.status === 'passed').length,
    // A file that cannot be loaded, or an error outside of any test, fails the run without a failed test.
    failed: isGood ? 0 : Math.max(numFailedTests, 1),
    failedFiles: bad.map(file => file.name),
    failures: new Map(bad.flatMap(listFailures)),
  }
}

/** Each with the first line of its message. A file that cannot be loaded has one of its own. */
function listFailures({ name, message, assertionResults }) {
  const file = relative(root, name)
  const tests = assertionResults.filter(({ status }) => status === 'failed')
  const failures = tests.map(test => [`${file} > ${test.fullName}`, test.failureMessages[0] ?? ''])
  return (failures.length > 0 ? failures : [[file, message]]).map(([test, text]) => [test, text.split('\n')[0]])
}
