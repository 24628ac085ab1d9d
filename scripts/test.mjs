/** Everything that has to hold: types, lint and form, the tests of the parts, then the whole application. */
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { check } from './check.mjs'
import { prepare } from './setup/prepare.mjs'
import { provideTestDesktop } from './setup/provideTestDesktop.mjs'
import { root } from './setup/root.mjs'
import { run } from './setup/run.mjs'
import { runCommand } from './setup/runCommand.mjs'

await runCommand(async () => {
  await prepare()
  await provideTestDesktop()
  const results = [
    await check(),
    await runTests('parts', []),
    await runTests('application', ['--config', 'tests/vitest.config.ts']),
  ]
  const sum = name => results.reduce((total, result) => total + result[name], 0)
  console.log(`\n${sum('passed')} passed, ${sum('failed')} failed`)
  return sum('failed') > 0 ? 1 : 0
})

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
  const { numPassedTests: passed, numFailedTests: failed } = JSON.parse(readFileSync(report, 'utf8'))
  // A file that cannot be loaded, or an error outside of any test, fails the run without a failed test.
  return { passed, failed: isGood ? 0 : Math.max(failed, 1) }
}
