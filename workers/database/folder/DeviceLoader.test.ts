import { expect, test } from 'vitest'
import type { VaultFileRequest } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'
import { DeviceLoader } from './DeviceLoader'

test('every request gets the text of its own file, whatever the host leaves out', async () => {
  const emit = (_service: string, _operation: string, { port }: { port: MessagePort }) => {
    port.onmessage = ({ data }: MessageEvent<VaultFileRequest[] | 'done'>) => {
      if (data === 'done') return port.close()
      const answers = data
        .filter(({ filepath }) => filepath !== 'lost')
        .map(file => ({ ...file, content: file.filepath }))
      if (answers.length) port.postMessage(answers)
    }
  }
  const loader = new DeviceLoader({ emit } as unknown as WorkerContext)
  loader.start()
  void loader.readBatch([{ filepath: 'lost' }])
  const batches = [['a', 'lost', 'b'], ['c']].map(paths => loader.readBatch(paths.map(filepath => ({ filepath }))))
  expect(await Promise.all(batches)).toMatchObject([
    [{ content: 'a' }, { failure: { code: 'failed' } }, { content: 'b' }],
    [{ content: 'c' }],
  ])
  loader.done()
})
