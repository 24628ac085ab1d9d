import { expect, test } from 'vitest'
import type { ServiceMessage, WindowPort } from '@/shared/bus'
import type { RuntimeConfig } from '@/shared/config'
// Loaded by the worker when it is needed, which takes longer than a test may on a busy machine.
import './MarkdownConverter'
import { UtilsWorker } from './UtilsWorker'

/** The window's end of the worker: what it posts arrives there, what the worker posts is kept here. */
function startWorker() {
  const replies = new Map<string, (payload: unknown) => void>()
  let receive: (event: MessageEvent<ServiceMessage>) => void = () => undefined
  const port: WindowPort = {
    addEventListener: (_type, listener) => {
      receive = listener
    },
    postMessage: ({ messageId, payload }) => replies.get(messageId ?? '')?.(payload),
  }
  new UtilsWorker(port)

  const invoke = (operation: string, payload: unknown) =>
    new Promise(resolve => {
      const messageId = crypto.randomUUID()
      replies.set(messageId, resolve)
      receive({ data: { operation, payload, messageId } } as MessageEvent<ServiceMessage>)
    })
  const initialize = () => invoke('utils initialize', { context: { config: { os: 'linux' } as RuntimeConfig } })
  return { invoke, initialize }
}

test('converts for whoever asks, even before the window has begun', async () => {
  const { invoke, initialize } = startWorker()
  const vaultId = 'v'
  const early = invoke('utils index entity', {
    vaultId,
    type: 'document',
    entity: { id: 'p', title: 'Plan', filepath: '/v/Plan.md', content: 'long' },
  })
  await initialize()
  await early

  const [html] = (await invoke('utils parse md to html', { vaultId, entity: [{ content: '[[Plan]]' }] })) as string[]
  expect(html).toContain('id="p"')
  await invoke('utils remove entity', { vaultId, type: 'document', entity: [{ id: 'p', filepath: '' }] })
  expect(await invoke('utils parse html to md', { vaultId, entity: [{ content: html }] })).toEqual(['[[Plan]]\n'])

  await invoke('utils index entity', {
    vaultId,
    type: 'document',
    entity: { id: 'q', title: 'Plan', filepath: '/v/Plan.md' },
  })
  expect(await invoke('utils parse md to html', { vaultId, entity: [{ content: '[[Plan]]' }] })).toEqual([
    expect.stringContaining('id="q"'),
  ])
  expect(await invoke('utils create card image', {})).toEqual({})
})

test('an import brings the records of images that nobody had yet, each once', async () => {
  const { invoke, initialize } = startWorker()
  await initialize()
  const vaultId = 'v'
  await invoke('utils index entity', { vaultId, type: 'vault', entity: { id: 'v', filepath: '/v' } })
  await invoke('utils index entity', { vaultId, type: 'folder', entity: { id: 'f', filepath: '/v/media' } })
  await invoke('utils index entity', {
    vaultId,
    type: 'device_media',
    entity: [{ id: 'm', filepath: '/v/media/a b.png' }],
  })

  const page = { id: 'p', filepath: '/v/Page.md', content: '![x](media/a%20b.png)\n![[a b.png]]' }
  const first = await invoke('utils import md', { vaultId, entity: [page, page] })
  expect(first).toMatchObject({
    images: [{ entityId: 'p', entityType: 'documents', name: 'a b.png', ext: 'png', isOnDisk: true, folderId: 'f' }],
  })
  expect(await invoke('utils import md', { vaultId, entity: [page] })).toMatchObject({ images: [] })
})
