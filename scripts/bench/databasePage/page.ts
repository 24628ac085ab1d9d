import type { ServiceMessage } from '@/shared/bus'
import type { RuntimeConfig } from '@/shared/config'

const config: Partial<RuntimeConfig> = { platform: 'web', os: 'web', clientId: 'window' }
const worker = new Worker('/worker.js')
const replies = new Map<string, (reply: unknown) => void>()

/** There are no other services here: nobody answers what the worker asks of them. */
worker.onmessage = ({ data }: MessageEvent<ServiceMessage>) => replies.get(data.messageId ?? '')?.(data.payload)

function ask(operation: string, payload?: unknown): Promise<unknown> {
  const messageId = crypto.randomUUID()
  return new Promise(resolve => {
    replies.set(messageId, resolve)
    worker.postMessage({ operation, payload, messageId })
  })
}

/** Pages of the yardstick's size; no two texts are alike. */
function makePages(count: number): { id: string }[] {
  const now = new Date().toISOString()
  return Array.from({ length: count }, (_, index) => {
    const text = Array.from({ length: 400 }, () => Math.random().toString(36).slice(2, 11)).join(' ')
    const place = { projectId: null, order: index * 500, archived: false }
    const body = { content: `<p>${text}</p>`, mdContent: text }
    return { id: crypto.randomUUID(), title: `Page ${index}`, ...place, ...body, createdAt: now, updatedAt: now }
  })
}

async function open(): Promise<void> {
  await ask('database initialize', { payload: { config } })
  await ask('database initialize config database')
}

/** Into a new vault, so that every run finds the same. */
async function save(count: number): Promise<number> {
  const vaultId = crypto.randomUUID()
  await ask('database save', { table: 'vaults', payload: { entity: { id: vaultId, name: 'Notes', type: 'local' } } })
  await ask('database list', { table: 'documents', payload: { vaultId } })
  const entity = makePages(count)

  const start = performance.now()
  await ask('database create bulk', { table: 'documents', payload: { vaultId, entity } })
  const time = performance.now() - start
  await ask('database delete', { table: 'vaults', payload: { entity: { id: vaultId } } })
  return time
}

async function saveBare(count: number): Promise<number> {
  const bare = new Worker('/bareWorker.js')
  const pages = makePages(count)
  const start = performance.now()
  await new Promise(resolve => {
    bare.onmessage = resolve
    bare.postMessage(pages)
  })
  const time = performance.now() - start
  bare.terminate()
  return time
}

export const databasePage = { open, save, saveBare }
declare global {
  interface Window {
    databasePage: typeof databasePage
  }
}
window.databasePage = databasePage
