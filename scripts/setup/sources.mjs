import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { root } from './root.mjs'

const folders = ['app', 'bridge', 'host', 'public', 'workers', 'scripts/setup']
const files = ['index.html', 'vite.config.ts', 'package-lock.json', 'node_modules/.package-lock.json']
export const stampFile = `${root}/dist/sources.json`

/**
 * Whether the packages and the build belong to the sources as they are. Reading them all would take longer than the
 * start may, so this looks at the times of the files, and of the folders, where files come and go.
 */
export function areSourcesBuilt() {
  if (!existsSync(stampFile)) return false
  const stamps = Object.entries(JSON.parse(readFileSync(stampFile, 'utf8')))
  return stamps.every(([path, stamp]) => stampOf(path) === stamp)
}

export function rememberSources() {
  const paths = folders.filter(folder => existsSync(`${root}/${folder}`)).flatMap(pathsIn)
  const stamps = Object.fromEntries([...paths, ...files].map(path => [path, stampOf(path)]))
  return {
    save() {
      mkdirSync(dirname(stampFile), { recursive: true })
      writeFileSync(stampFile, JSON.stringify(stamps))
    },
  }
}

function pathsIn(folder) {
  const entries = readdirSync(`${root}/${folder}`, { withFileTypes: true })
  const inside = entries.flatMap(entry => {
    const path = `${folder}/${entry.name}`
    if (entry.isDirectory()) return pathsIn(path)
    return entry.name.includes('.test.') ? [] : [path]
  })
  return [folder, ...inside]
}

function stampOf(path) {
  const stats = statSync(`${root}/${path}`, { throwIfNoEntry: false })
  return stats ? `${stats.mtimeMs} ${stats.isFile() ? stats.size : ''}` : ''
}
