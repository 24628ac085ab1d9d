import { expect, test } from 'vitest'
import type { ServiceMessage, WindowPort } from '@/shared/bus'
import type { ImportedPages } from '@/shared/bus/requests/utils'
import type { RuntimeConfig } from '@/shared/config'
import type { Helper } from './ConversionPool'
import { UtilsWorker } from './UtilsWorker'

/** The window's end of the worker: what it posts arrives there, what the worker posts is kept here. */
function startWorker(helpers?: { start: () => Helper; count: number }) {
  const replies = new Map<string, (payload: unknown) => void>()
  let receive: (event: MessageEvent<ServiceMessage>) => void = () => undefined
  const port: WindowPort = {
    addEventListener: (_type, listener) => {
      receive = listener
    },
    postMessage: ({ messageId, payload }) => replies.get(messageId ?? '')?.(payload),
  }
  new UtilsWorker(port, helpers)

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
  expect(await invoke('utils parse html to md', { vaultId, entity: [{ content: html }] })).toEqual(['[[Plan]]'])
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

/** A worker within this one; messages arrive later, as they do between threads. */
function startHelper(): Helper {
  let receive: (event: MessageEvent<ServiceMessage>) => void = () => undefined
  const helper: Helper = {
    onmessage: null,
    onerror: null,
    terminate: () => undefined,
    postMessage: message => queueMicrotask(() => receive({ data: message } as MessageEvent<ServiceMessage>)),
  }
  new UtilsWorker({
    addEventListener: (_type, listener) => {
      receive = listener
    },
    postMessage: message => queueMicrotask(() => helper.onmessage?.({ data: message } as MessageEvent<ServiceMessage>)),
  })
  return helper
}

test('helpers share a large import and know what their worker knows', async () => {
  let started = 0
  const start = () => {
    started++
    return startHelper()
  }
  const { invoke, initialize } = startWorker({ start, count: 2 })
  await initialize()
  const vaultId = 'v'
  const index = (type: string, entity: object) => invoke('utils index entity', { vaultId, type, entity })
  await index('device_media', { id: 'm', filepath: '/v/a.png' })
  await index('document', { id: 'first', filepath: '/v/First.md' })

  const pages = Array.from({ length: 30 }, () => ({ filepath: '/v/p.md', content: '[[First]] [[Second]]\n![[a.png]]' }))
  const request = { vaultId, entity: pages }
  const answers = await Promise.all([invoke('utils import md', request), invoke('utils import md', request)])
  const [one, other] = answers as ImportedPages[]
  expect(started).toBe(2)
  expect(one!.html).toHaveLength(30)
  expect(one!.html[29]).toMatch(/id="first".*\[\[Second\]\]/)
  expect([...one!.images, ...other!.images]).toHaveLength(1)

  await index('document', { id: 'second', filepath: '/v/Second.md' })
  const later = (await invoke('utils import md', request)) as ImportedPages
  expect(later.html[0]).toContain('id="second"')
  expect(later.images).toEqual([])
})
