import { build } from 'esbuild'
import { root } from './root.mjs'

const alias = { '@': `${root}/app` }

/** They bring programs of their own, which they look for beside themselves. */
export const unbundled = ['trash', '@napi-rs/keyring']

/** The host and the scripts that it puts into its pages. In few files they start fastest. */
export async function buildHost(folder) {
  await Promise.all([
    build({
      entryPoints: {
        main: `${root}/host/main.ts`,
      },
      outdir: `${folder}/host`,
      outExtension: { '.js': '.mjs' },
      alias,
      bundle: true,
      // What is imported later is loaded later.
      splitting: true,
      platform: 'node',
      target: 'node20',
      format: 'esm',
      sourcemap: true,
      external: unbundled,
      // Some packages are still written for `require`.
      banner: { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" },
      logLevel: 'warning',
    }),
    build({
      entryPoints: ['mainWindow', 'captureWindow', 'loginWindow', 'portWorker'].map(
        name => `${root}/bridge/${name}.ts`,
      ),
      outdir: `${folder}/bridge`,
      alias,
      bundle: true,
      minify: true,
      logLevel: 'warning',
    }),
  ])
}
