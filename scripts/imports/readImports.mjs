import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'

const folders = ['app', 'backend', 'bridge', 'host', 'quick-capture', 'workers']
const isSource = /\.(ts|vue)$/
const isForTests = /\.test\.ts$|\/(testing|node_modules)\//
/** The formatter keeps imports in these few shapes, so nothing needs parsing. */
const importPattern = /^(?:import|export) (type )?(?:[^'";=()]*? from )?'([^']+)'|\bimport\('([^']+)'\)/gm

/**
 * By file: what it imports. `target` is a file or a package. `kind` is "value" for what is
 * loaded with the file, "later" for `import()`, or "type".
 */
export function readImports(root) {
  const files = folders
    .filter(folder => existsSync(`${root}/${folder}`))
    .flatMap(folder => readdirSync(`${root}/${folder}`, { recursive: true }).map(name => `${folder}/${name}`))
    .map(file => file.replaceAll('\\', '/'))
    .filter(file => isSource.test(file) && !isForTests.test(file))
  const known = new Set(files)

  function resolve(file, name) {
    if (!/^(\.|@\/)/.test(name)) return name
    const path = name.startsWith('@/') ? `app/${name.slice(2)}` : posix.join(posix.dirname(file), name)
    return [`${path}.ts`, `${path}/index.ts`].find(candidate => known.has(candidate)) ?? path
  }

  function importsOf(file) {
    const found = readFileSync(`${root}/${file}`, 'utf8').matchAll(importPattern)
    return [...found].map(([, type, name, later]) => ({
      target: resolve(file, name ?? later),
      kind: later ? 'later' : type ? 'type' : 'value',
    }))
  }

  return new Map(files.map(file => [file, importsOf(file)]))
}
