import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'
import { SlowestFirst } from './harness/SlowestFirst.ts'

// Dates are expected as they are written here: in the zones of the United States the month comes first.
process.env['TZ'] = 'UTC'

/** Tests with the whole application. They take it as the last build left it. */
export default defineConfig({
  resolve: { alias: { '@': fileURLToPath(new URL('../app', import.meta.url)) } },
  test: {
    include: ['tests/**/*.test.ts'],
    globalSetup: 'tests/harness/buildBackend.ts',
    pool: 'threads',
    // Each file has a browser of its own.
    maxWorkers: 5,
    sequence: { sequencer: SlowestFirst },
    testTimeout: 30_000,
    hookTimeout: 60_000,
  },
})
