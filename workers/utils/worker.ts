import { UtilsWorker } from './UtilsWorker'

/** The window, the database and the host's own work keep the other cores. */
const count = Math.min(4, Math.max(0, navigator.hardwareConcurrency - 4))

new UtilsWorker(undefined, {
  start: () => new Worker(new URL('./helperWorker.ts', import.meta.url), { type: 'module', name: 'utils helper' }),
  count,
})
