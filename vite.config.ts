import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { build } from 'esbuild'
import { defineConfig, type Plugin } from 'vite'

const inRoot = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const { version } = JSON.parse(readFileSync(inRoot('package.json'), 'utf8')) as { version: string }

/** The boot page has to work before, and without, everything that it loads: its script becomes part of the page. */
function inlineBootScript(): Plugin {
  return {
    name: 'inline-boot-script',
    transformIndexHtml: {
      order: 'pre',
      async handler(page) {
        const { outputFiles } = await build({
          entryPoints: [inRoot('app/boot/boot.ts')],
          alias: { '@': inRoot('app') },
          define: { __VERSION__: JSON.stringify(version) },
          bundle: true,
          minify: true,
          write: false,
        })
        const script = `<script>${outputFiles[0]!.text.trim()}</script>`
        return page.replace('<script src="/app/boot/boot.ts"></script>', () => script)
      },
    },
  }
}

export default defineConfig({
  plugins: [vue(), inlineBootScript()],
  resolve: { alias: { '@': inRoot('app') } },
  define: { 'import.meta.env.VLN_PLATFORM': JSON.stringify(process.env.VLN_PLATFORM ?? 'desktop') },
  worker: { format: 'es' },
  build: {
    // The browsers that can draw the application's windows are all recent.
    target: 'esnext',
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { checks: { pluginTimings: false } },
  },
})
