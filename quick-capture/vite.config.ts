import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'

const inRoot = (path: string) => fileURLToPath(new URL(`../${path}`, import.meta.url))

/** Built apart, so that it takes no piece out of the main window's first file. */
export default defineConfig({
  plugins: [vue()],
  resolve: { alias: { '@': inRoot('app') } },
  publicDir: false,
  build: {
    target: 'esnext',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { input: inRoot('quick-capture/index.html'), checks: { pluginTimings: false } },
  },
})
