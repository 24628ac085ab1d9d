import { setTimeout as wait } from 'node:timers/promises'
import { exposeServices } from '../../tests/harness/exposeServices'
import { openFirstVault } from '../../tests/harness/openFirstVault'
import { type Application, startApplication } from '../../tests/harness/startApplication'
import type { Figure } from './Figure'

/** A page of the yardstick's vault has about 4 KB. */
const pageSize = 4000
const manyPages = 10_000

let application: Application

async function open(): Promise<void> {
  application = await startApplication({
    files: { 'Plan.md': 'Some text' },
    answers: { openDirectory: () => Promise.resolve(application.folder) },
  })
  await openFirstVault(application.page)
  await exposeServices(application.page)
  await application.page.waitForFunction(() => window.services.entities.page.list().length > 0)
}

/** Runs in the page: one page with a changed text, from the request to the answer that it is committed. */
async function savePage(length: number): Promise<number> {
  const { workers, entities } = window.services
  const page = entities.page.list().find(({ title }) => title === 'Plan')!
  const content = `<p>${'Some words '.repeat(length / 11)}${Math.random()}</p>`
  const start = performance.now()
  await workers.database.Documents.save(page.vaultId, { id: page.id, content })
  return performance.now() - start
}

const save: Figure = {
  name: 'save',
  unit: 'ms',
  aim: { atMost: 5 },
  runs: 51,
  async prepare() {
    await open()
    for (let warmUp = 0; warmUp < 20; warmUp++) await application.page.evaluate(savePage, pageSize)
  },
  measure: () => application.page.evaluate(savePage, pageSize),
  finish: () => application.remove(),
}

/** Runs in the page. Each time the pages are new ones. */
function makePages({ count, length }: { count: number; length: number }): void {
  const now = new Date().toISOString()
  window.pagesToSave = Array.from({ length: count }, (_, index) => {
    const text = Array.from({ length: length / 10 }, () => Math.random().toString(36).slice(2, 11)).join(' ')
    const dates = { createdAt: now, updatedAt: now }
    const place = { projectId: null, order: index * 500, archived: false }
    const body = { content: `<p>${text}</p>`, mdContent: text }
    return { id: crypto.randomUUID(), title: `Page ${index}`, ...place, ...body, ...dates }
  })
}

declare global {
  interface Window {
    pagesToSave: { id: string }[]
  }
}

/** Runs in the page. */
async function saveInDatabase(): Promise<number> {
  const { serviceRegistry, entities } = window.services
  const { vaultId } = entities.page.list()[0]!
  const meta = { writeToDevice: false, postprocess: false }
  const start = performance.now()
  const payload = { vaultId, entity: window.pagesToSave, meta }
  await serviceRegistry.invoke('database', 'database create bulk', { table: 'documents', payload })
  return performance.now() - start
}

/**
 * Runs in the page: the same records put into a table of their own. They are copied first, as on the way to any thread
 * that stores them.
 */
async function saveBare(): Promise<number> {
  const name = crypto.randomUUID()
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open(name, 1)
    request.onupgradeneeded = () => {
      request.result.createObjectStore('pages', { keyPath: 'id' }).createIndex('filepath', 'filepath', { unique: true })
    }
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(new Error('The bare database could not be opened'))
  })
  const start = performance.now()
  const pages = structuredClone(window.pagesToSave)
  await new Promise((resolve, reject) => {
    const transaction = database.transaction('pages', 'readwrite')
    for (const page of pages) transaction.objectStore('pages').put(page)
    transaction.oncomplete = resolve
    transaction.onabort = () => reject(new Error('The bare database took no pages'))
  })
  const time = performance.now() - start
  database.close()
  indexedDB.deleteDatabase(name)
  return time
}

const bulkSave: Figure = {
  name: 'bulk-save',
  unit: 'ms',
  aim: { timesFloor: 1.3 },
  runs: 5,
  prepare: open,
  async measure() {
    await application.page.evaluate(makePages, { count: manyPages, length: pageSize })
    return application.page.evaluate(saveInDatabase)
  },
  async measureFloor() {
    // The indexes still take in the pages that were saved before.
    await wait(5000)
    return application.page.evaluate(saveBare)
  },
  finish: () => application.remove(),
}

export default [save, bulkSave]
