import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'
import vue from '@vitejs/plugin-vue'

/** Each is hundreds of small modules, which every file would load anew. */
const bundled = { enabled: true, include: ['date-fns', '@date-fns/tz', 'lodash-es', 'chrono-node', 'linkedom'] }

// Dates are expected as they are written here: in the zones of the United States the month comes first.
process.env['TZ'] = 'UTC'

export default defineConfig({
  plugins: [vue()],
  resolve: { alias: { '@': fileURLToPath(new URL('app', import.meta.url)) } },
  test: {
    include: ['{app,backend,bridge,host,workers,scripts}/**/*.test.ts'],
    // Code of the window asks for a page with `// @vitest-environment jsdom` in its test's first line.
    environment: 'node',
    globalSetup: 'tests/harness/buildBackend.ts',
    pool: 'threads',
    deps: { optimizer: { client: bundled, ssr: bundled } },
    // A machine may be busy with other things.
    setupFiles: ['scripts/setup/waitLonger.ts'],
    testTimeout: 30_000,
    hookTimeout: 30_000,
  },
})
