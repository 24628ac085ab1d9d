/** Measures the application. `npm run bench -- start bus` measures only these, `--json FILE` writes the result down. */
import { readdirSync, writeFileSync } from 'node:fs'
import { parseArgs } from 'node:util'
import { prepareBuild } from './setup/prepare.mjs'
import { root } from './setup/root.mjs'
import { runCommand } from './setup/runCommand.mjs'
import { SetupError } from './setup/SetupError.mjs'

/** Machines are noisy: within a fifth of its aim a figure counts as met. */
const NOISE = 1.2

const { values, positionals: wanted } = parseArgs({ options: { json: { type: 'string' } }, allowPositionals: true })

await runCommand(async () => {
  await prepareBuild()
  const figures = await readFigures()
  const names = figures.map(({ name }) => name)
  const unknown = wanted.filter(name => !names.includes(name))
  if (unknown.length > 0)
    throw new SetupError(`There is no figure ${unknown.join(', ')}. There are: ${names.join(', ')}`)

  const results = {}
  for (const figure of figures) {
    if (wanted.length > 0 && !wanted.includes(figure.name)) continue
    results[figure.name] = await measure(figure)
    print(figure.name, results[figure.name])
  }
  if (values.json) writeFileSync(values.json, `${JSON.stringify(results, null, 2)}\n`)
})

async function readFigures() {
  const { createServer } = await import('vite')
  const config = { root, configFile: false, logLevel: 'error', resolve: { alias: { '@': `${root}/app` } } }
  // It stays for as long as the figures run: some load modules only when they need them.
  const server = { middlewareMode: true, ws: false, watch: null }
  const vite = await createServer({ ...config, server, optimizeDeps: { noDiscovery: true } })
  const files = readdirSync(`${root}/scripts/bench`).filter(file => file.endsWith('.ts') && file !== 'Figure.ts')
  const modules = await Promise.all(files.map(file => vite.ssrLoadModule(`${root}/scripts/bench/${file}`)))
  return modules.flatMap(module => module.default)
}

async function measure(figure) {
  const runs = []
  const floors = []
  try {
    await figure.prepare?.()
    for (let run = 0; run < figure.runs; run++) {
      runs.push(await figure.measure())
      if (figure.measureFloor) floors.push(await figure.measureFloor())
    }
  } finally {
    await figure.finish?.()
  }
  const floor = floors.length > 0 ? median(floors) : null
  const aim = figure.aim.atMost ?? figure.aim.timesFloor * floor
  return { median: median(runs), unit: figure.unit, aim, floor }
}

function median(numbers) {
  const sorted = numbers.toSorted((a, b) => a - b)
  const middle = sorted.length >> 1
  return sorted.length % 2 ? sorted[middle] : (sorted[middle - 1] + sorted[middle]) / 2
}

function print(name, { median, unit, aim, floor }) {
  const text = number => `${Number(number.toPrecision(3))} ${unit}`.padStart(12)
  const beside = floor === null ? '' : `   floor ${text(floor)} (× ${(median / floor).toFixed(2)})`
  console.log(
    `${median <= aim * NOISE ? 'ok  ' : 'OVER'} ${name.padEnd(14)} ${text(median)}   aim ${text(aim)}${beside}`,
  )
}
