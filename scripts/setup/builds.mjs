import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { root } from './root.mjs'

const folders = ['app', 'bridge', 'host', 'public', 'quick-capture', 'workers', 'scripts/setup']
const files = ['index.html', 'vite.config.ts', 'package-lock.json', 'node_modules/.package-lock.json']
/** Holds no more than the name: the backend reads it for each file that a browser asks for. */
const currentFile = `${root}/dist/current.json`
const stampsFile = `${root}/dist/sources.json`

/**
 * Whether the packages and the build belong to the sources as they are. Reading them all would take longer than the
 * start may, so this looks at the times of the files, and at the names in the folders, where files come and go.
 */
export function areSourcesBuilt() {
  const stamps = read(stampsFile)
  if (!stamps) return false
  for (const path in stamps) if (stampOf(path) !== stamps[path]) return false
  return true
}

/** The name of the last build's folder; nothing before the first. */
export function currentBuild() {
  return read(currentFile)?.name
}

/** What the last build of the host has for others. */
export function importHost() {
  return import(pathToFileURL(`${root}/dist/${currentBuild()}/host/main.mjs`).href)
}

export function rememberSources() {
  const paths = folders.filter(folder => existsSync(`${root}/${folder}`)).flatMap(pathsIn)
  const stamps = Object.fromEntries([...paths, ...files].map(path => [path, stampOf(path)]))
  return {
    // The stamps come last: if this is interrupted, they belong to older sources, and the next start builds again.
    save(name) {
      writeFileSync(currentFile, JSON.stringify({ name }))
      writeFileSync(stampsFile, JSON.stringify(stamps))
    },
  }
}

function read(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : undefined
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
