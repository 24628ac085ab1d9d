import { mkdirSync, renameSync, writeFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { build } from 'esbuild'
import { root } from './root.mjs'

/** Takes a moment, so it is done at each of its starts and at none of the application's. Answers what it exports. */
export async function buildBackend() {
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
  return import(pathToFileURL(file).href)
}
