import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { root } from './root.mjs'

const sources = ['app', 'bridge', 'host', 'public', 'workers', 'scripts/setup']
const files = ['index.html', 'package-lock.json', 'vite.config.ts']
const stampFile = `${root}/dist/built-from`

/** Builds the application when its sources are not those of the last build. */
export async function buildApplication() {
  const stamp = fingerprint()
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return

  console.log('velnor: building …')
  rmSync(stampFile, { force: true })
  const [{ buildHost }, { build }] = await Promise.all([import('./buildHost.mjs'), import('vite')])
  await Promise.all([buildHost(), build({ root, logLevel: 'warn' })])
  mkdirSync(dirname(stampFile), { recursive: true })
  writeFileSync(stampFile, stamp)
}

/** Names, sizes and times of the files: reading them all would take longer than the start may. */
function fingerprint() {
  const hash = createHash('sha1')
  const add = path => {
    const { mtimeMs, size } = statSync(path)
    hash.update(`${path} ${size} ${mtimeMs}\n`)
  }
  const addFolder = folder => {
    for (const entry of readdirSync(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) addFolder(path)
      else if (!entry.name.includes('.test.')) add(path)
    }
  }
  for (const folder of sources) if (existsSync(join(root, folder))) addFolder(join(root, folder))
  for (const file of files) add(join(root, file))
  return hash.digest('hex')
}
