import { readFileSync } from 'node:fs'
import { basename, dirname, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { build } from 'esbuild'
import { defineConfig, type HtmlTagDescriptor, type Plugin } from 'vite'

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

/** Tells the page by name what the first screen needs, so that all of it is on its way at once. */
function nameFirstFiles(): Plugin {
  const tags: [RegExp, (file: string) => HtmlTagDescriptor][] = [
    [/^assets\/database-/, file => ({ tag: 'meta', attrs: { name: 'database-thread', content: file } })],
    [/^assets\/window-.*js$/, href => ({ tag: 'link', attrs: { rel: 'modulepreload', crossorigin: true, href } })],
    [/^assets\/window-.*css$/, href => preload('style', href)],
    [/^assets\/inter-latin-wght-normal-/, href => preload('font', href)],
  ]
  return {
    name: 'name-first-files',
    transformIndexHtml: {
      order: 'post',
      handler: (_page, { bundle = {} }) =>
        Object.keys(bundle).flatMap(file =>
          tags.filter(([pattern]) => pattern.test(file)).map(([, tagOf]) => tagOf(`/${file}`)),
        ),
    },
  }
}

/** A phone's application carries its pages along, so no backend tells them where it is. */
function nameBackend(): Plugin {
  const baseUrl = process.env.VELNOR_PHONE_BASE_URL?.replace(/\/+$/, '')
  const content = JSON.stringify({ baseUrl, feBaseUrl: baseUrl, githubProxyUrl: `${baseUrl}/proxy/github` })
  return {
    name: 'name-backend',
    transformIndexHtml: () => (baseUrl ? [{ tag: 'meta', attrs: { name: 'deployment', content } }] : []),
  }
}

/** What a browser keeps in order to start without a network. Of the fonts, the one for Latin text. */
function listOfflineFiles(): Plugin {
  return {
    name: 'list-offline-files',
    generateBundle: {
      order: 'post',
      handler(_options, bundle) {
        const files = Object.keys(bundle).filter(file => /\.(?:js|css)$|inter-latin-wght/.test(file))
        this.emitFile({
          type: 'asset',
          fileName: 'offline-files.json',
          source: JSON.stringify(files.map(file => `/${file}`)),
        })
      },
    },
  }
}

/** What published pages with a diagram load. The window's own renderer would bring the whole window along. */
function bundleDiagrams(): Plugin {
  return {
    name: 'bundle-diagrams',
    generateBundle: {
      // Behind `listOfflineFiles`: without a network there are no published pages.
      order: 'post',
      async handler() {
        const { outputFiles } = await build({
          entryPoints: { diagrams: inRoot('app/editor/embeds/mermaid/drawPublished.ts') },
          outdir: inRoot('.'),
          chunkNames: 'assets/diagrams-[hash]',
          bundle: true,
          splitting: true,
          format: 'esm',
          target: 'esnext',
          minify: true,
          write: false,
        })
        for (const { path, contents } of outputFiles) {
          this.emitFile({ type: 'asset', fileName: relative(inRoot('.'), path), source: contents })
        }
      },
    },
  }
}

function preload(as: string, href: string): HtmlTagDescriptor {
  return { tag: 'link', attrs: { rel: 'preload', as, crossorigin: true, href } }
}

export default defineConfig({
  plugins: [vue(), inlineBootScript(), nameFirstFiles(), nameBackend(), listOfflineFiles(), bundleDiagrams()],
  resolve: { alias: { '@': inRoot('app') } },
  worker: {
    format: 'es',
    rolldownOptions: {
      output: { entryFileNames: ({ facadeModuleId }) => `assets/${basename(dirname(facadeModuleId!))}-[hash].js` },
    },
  },
  build: {
    // The browsers that can draw the application's windows are all recent.
    target: 'esnext',
    // Safari knows some properties, such as `user-select`, only by names of its own.
    cssTarget: 'safari17.5',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000,
    rolldownOptions: {
      // What one screen fetches when it is needed, another may have at once.
      checks: { pluginTimings: false, ineffectiveDynamicImport: false },
      output: {
        codeSplitting: {
          groups: [
            // Everything that the first screen needs comes in one file.
            { name: 'window', test: /app[\\/]startWindow\.ts$/ },
            // Whoever imports something later needs this small piece, which must not bring the whole window along.
            { name: 'preload', test: /preload-helper/, priority: 1 },
          ],
        },
      },
    },
  },
})
