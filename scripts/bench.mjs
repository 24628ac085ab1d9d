/** Measures the application. `npm run bench -- start bus` measures only these, `--json FILE` writes the result down. */
import { writeFileSync } from 'node:fs'
import { parseArgs } from 'node:util'
import { prepare } from './setup/prepare.mjs'
import { root } from './setup/root.mjs'
import { run } from './setup/run.mjs'
import { runCommand } from './setup/runCommand.mjs'
import { SetupError } from './setup/SetupError.mjs'

/** Machines are noisy: within a fifth of its aim a figure counts as met. */
const NOISE = 1.2

const { values, positionals: wanted } = parseArgs({ options: { json: { type: 'string' } }, allowPositionals: true })

await runCommand(async () => {
  await prepare()
  await run([process.execPath, `${root}/scripts/setup/buildBackend.mjs`, '--no-build'])
  const { figures, measure } = await importRunner()
  const names = figures.map(({ name }) => name)
  const unknown = wanted.filter(name => !names.includes(name))
  if (unknown.length > 0)
    throw new SetupError(`There is no figure ${unknown.join(', ')}. There are: ${names.join(', ')}`)

  const results = {}
  let failures = 0
  for (const figure of figures) {
    if (wanted.length > 0 && !wanted.includes(figure.name)) continue
    const startedAt = Date.now()
    try {
      results[figure.name] = await measure(figure)
      print(figure.name, results[figure.name], Date.now() - startedAt)
    } catch (error) {
      // The other figures are worth having all the same.
      console.error(`FAIL ${figure.name}`, error)
      failures++
    }
    if (values.json) writeFileSync(values.json, `${JSON.stringify(results, null, 2)}\n`)
  }
  return failures > 0 ? 1 : 0
})

async function importRunner() {
  const { createServer } = await import('vite')
  const config = { root, configFile: false, logLevel: 'error', resolve: { alias: { '@': `${root}/app` } } }
  // It stays for as long as the figures run: some load modules only when they need them.
  const server = { middlewareMode: true, ws: false, watch: null }
  const vite = await createServer({ ...config, server, optimizeDeps: { noDiscovery: true } })
  return vite.ssrLoadModule(`${root}/scripts/bench/runner/index.ts`)
}

function print(name, { median, unit, aim, floor, runs }, duration) {
  const text = number => `${Number(number.toPrecision(3))} ${unit}`.padStart(12)
  const beside = floor === null ? '' : `   floor ${text(floor)} (× ${(median / floor).toFixed(2)})`
  const verdict = median <= aim * NOISE ? 'ok  ' : 'OVER'
  const effort = `${runs} × in ${Math.round(duration / 1000)} s`.padStart(14)
  console.log(`${verdict} ${name.padEnd(14)} ${text(median)}   aim ${text(aim)} ${effort}${beside}`)
}
