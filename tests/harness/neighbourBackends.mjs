/** Backends that share a process: only the first start has to load their code. */
import { readSettings, startBackend } from '../../dist/backend.mjs'

const running = new Map()

process.on('message', async ({ data, port }) => {
  await running.get(data)?.close()
  running.delete(data)
  if (port) running.set(data, await startBackend(readSettings({}, { data, port }), () => undefined))
  process.send({ data, url: running.get(data)?.address })
})
// Nothing may stay behind when the test is gone.
process.on('disconnect', () => process.exit())
