import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { root } from './root.mjs'

const folders = ['app', 'bridge', 'host', 'public', 'quick-capture', 'workers', 'scripts/setup']
const files = ['index.html', 'vite.config.ts', 'package-lock.json', 'node_modules/.package-lock.json']
const currentFile = `${root}/dist/current.json`

/**
 * Whether the packages and the build belong to the sources as they are. Reading them all would take longer than the
 * start may, so this looks at the times of the files, and at the names in the folders, where files come and go.
 */
export function areSourcesBuilt() {
  const { stamps } = readCurrent()
  if (!stamps) return false
  for (const path in stamps) if (stampOf(path) !== stamps[path]) return false
  return true
}

/** The name of the last build's folder; nothing before the first. */
export function currentBuild() {
  return readCurrent().name
}

/** What the last build of the host has for others. */
export function importHost() {
  return import(pathToFileURL(`${root}/dist/${currentBuild()}/host/main.mjs`).href)
}

export function rememberSources() {
  const paths = folders.filter(folder => existsSync(`${root}/${folder}`)).flatMap(pathsIn)
  const stamps = Object.fromEntries([...paths, ...files].map(path => [path, stampOf(path)]))
  return { save: name => writeFileSync(currentFile, JSON.stringify({ name, stamps })) }
}

function readCurrent() {
  return existsSync(currentFile) ? JSON.parse(readFileSync(currentFile, 'utf8')) : {}
}

function pathsIn(folder) {
  const inside = sourcesIn(folder).map(entry => {
    const path = `${folder}/${entry.name}`
    return entry.isDirectory() ? pathsIn(path) : [path]
  })
  return [folder, ...inside.flat()]
}

/** Tests are built by nobody. */
function sourcesIn(folder) {
  const entries = readdirSync(`${root}/${folder}`, { withFileTypes: true })
  return entries.filter(entry => !entry.name.includes('.test.'))
}

function stampOf(path) {
  const found = statSync(`${root}/${path}`, { throwIfNoEntry: false })
  if (!found) return null
  if (!found.isDirectory()) return found.mtimeMs
  const names = sourcesIn(path).map(entry => entry.name)
  return names.sort().join('/')
}
