/** The checks that need no running application: types of every platform, lint, and form. */
import { spawn } from 'node:child_process'
import { pathToFileURL } from 'node:url'
import { root } from './setup/root.mjs'

const bin = name => `${root}/node_modules/.bin/${name}`

/** Files that did not change since the last time are not looked at again. */
const types = (name, compiler, config) => ({
  name: `types: ${name}`,
  command: bin(compiler),
  args: ['-p', config, '--incremental', '--tsBuildInfoFile', `.cache/types/${name}.json`],
})

const checks = [
  types('window', 'vue-tsc', 'tsconfig.json'),
  types('workers', 'tsc', 'tsconfig.workers.json'),
  types('host', 'tsc', 'tsconfig.host.json'),
  types('backend', 'tsc', 'tsconfig.backend.json'),
  types('tests', 'vue-tsc', 'tsconfig.tests.json'),
  { name: 'imports', command: 'node', args: ['scripts/checkImports.mjs'] },
  { name: 'lint', command: bin('eslint'), args: ['.', '--cache', '--cache-location', '.cache/eslint'] },
  { name: 'format', command: bin('prettier'), args: ['--check', '--log-level', 'warn', '--cache', '.'] },
]

/**
 * Resolves to whether the command ended with code 0, so a failed check does not stop the others.
 * Output is held back until the end and printed only on failure, which keeps the lines of checks
 * running side by side apart.
 */
function run({ name, command, args }) {
  return new Promise(resolve => {
    let output = ''
    // On Windows the commands in `.bin` are scripts that need a shell to start.
    const child = spawn(command, args, { cwd: root, shell: process.platform === 'win32' })
    child.stdout.on('data', chunk => (output += chunk))
    child.stderr.on('data', chunk => (output += chunk))
    // `close` comes after both streams have ended, so the output is complete; `exit` may come
    // earlier.
    child.on('close', code => {
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name}`)
      if (code !== 0) console.log(output)
      resolve(code === 0)
    })
  })
}

/** How many passed and failed. */
export async function check() {
  const results = await Promise.all(checks.map(run))
  const passed = results.filter(Boolean).length
  return { passed, failed: results.length - passed }
}

// Runs the checks only when started as a script; an import just gets `check`.
if (import.meta.url === pathToFileURL(process.argv[1]).href) process.exit((await check()).failed > 0 ? 1 : 0)
