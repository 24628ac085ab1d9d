/**
 * Prepares a start of the backend, in a process of its own: building takes hundreds of megabytes, which the service would
 * keep. `--no-build` leaves the pages as they are.
 */
import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { prepareBuild } from './prepare.mjs'
import { root } from './root.mjs'
import { runCommand } from './runCommand.mjs'

await runCommand(async () => {
  if (!process.argv.includes('--no-build')) await prepareBuild()
  // Only there once the packages are installed.
  const { build } = await import('esbuild')
  const { outputFiles } = await build({
    entryPoints: [`${root}/backend/main.ts`],
    alias: { '@': `${root}/app` },
    bundle: true,
    platform: 'node',
    target: 'node20',
    format: 'esm',
    external: ['fastify', '@fastify/*', 'socket.io', 'libsql', 'nodemailer', 'zod'],
    // Some packages are still written for `require`.
    banner: { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" },
    write: false,
    logLevel: 'warning',
  })
  // Several may start at once: none is to find half a file.
  const file = `${root}/dist/backend.mjs`
  mkdirSync(`${root}/dist`, { recursive: true })
  writeFileSync(`${file}.${process.pid}`, outputFiles[0].contents)
  renameSync(`${file}.${process.pid}`, file)
})
