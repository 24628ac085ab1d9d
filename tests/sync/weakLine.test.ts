import { pick, times } from 'lodash-es'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { startBackend } from '../harness/startBackend'
import { Device, hastenRetries, patiently } from './Device'
import type { SeenRequest } from './Line'

beforeAll(hastenRetries)

test.each(['plain', 'encrypted'])(
  'over a line that breaks after each part, a device that was away sends its new pages of a %s vault first, and gets all pages',
  { timeout: 90_000 },
  async kind => {
    for (const level of ['debug', 'log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
    const backend = await startBackend()
    onTestFinished(() => backend.remove())
    const account = await backend.register()
    const join = async (options = {}) => {
      const device = await Device.join(backend, account, options)
      onTestFinished(() => device.remove())
      return device
    }
    const laptop = await join({ hasFolder: true })
    if (kind === 'encrypted') await laptop.enableEncryption()
    await laptop.save('documents', { id: 'list', title: 'List', content: '<p>milk</p>', projectId: null })
    await laptop.synced()
    const phone = await join()
    await expect.poll(() => phone.list('documents'), patiently).toHaveLength(1)
    await phone.synced()

    const isOfCall = ({ body }: SeenRequest) => body.includes('"id":"call"')
    phone.line.fault = request => (isOfCall(request) ? { status: 0, afterwards: true } : undefined)
    await phone.save('documents', { id: 'call', title: 'Call', content: '<p>Call Ada</p>', projectId: null })
    await expect.poll(() => laptop.list('documents'), patiently).toHaveLength(2)
    phone.line.fault = request => (isOfCall(request) ? { status: 0 } : undefined)
    const answered = phone.line.requests.length
    await phone.save('documents', { id: 'call', content: '<p>Call Bob</p>' })
    await expect.poll(() => phone.line.requests.slice(answered).some(isOfCall), patiently).toBe(true)
    phone.line.cut()
    await phone.save('documents', { id: 'list', content: '<p>milk</p><p>bread</p>' })
    await phone.save('documents', { id: 'new', title: 'New', content: '<p>harbour</p>', projectId: null })
    await phone.save('documents', { id: 'day', title: '', dailyDoc: '2027-01-01', content: '<p>sun</p>' })
    await laptop.save('documents', { id: 'list', content: '<p>bread</p><p>milk</p>' })
    const long = `<p>${'a long evening '.repeat(20_000)}</p>`
    for (const id of times(12, index => `page ${index}`))
      await laptop.save('documents', { id, title: id, content: long, projectId: null })
    await laptop.synced()

    const isPart = ({ path, body }: SeenRequest) => path.endsWith('/initialize') && body.includes('"document"')
    let parts = 0
    phone.line.fault = request => (isPart(request) && parts++ % 2 === 1 ? { status: 503 } : undefined)
    const before = phone.line.requests.length
    phone.line.mend()
    await expect.poll(() => phone.get('documents', 'page 0'), patiently).toBeDefined()
    await laptop.delete('documents', 'page 0')
    await expect.poll(() => phone.get('documents', 'page 11'), { ...patiently, timeout: 60_000 }).toBeDefined()
    phone.line.fault = () => undefined
    const texts = {
      list: '<p>bread</p><p>milk</p><p>bread</p>',
      call: '<p>Call Bob</p>',
      new: '<p>harbour</p>',
      day: '<p>sun</p>',
    }
    const areAlike = async () => {
      for (const device of [laptop, phone]) {
        expect(await device.isSynced()).toBe(true)
        const pages = await device.list('documents')
        expect(pages).toHaveLength(15)
        const contents = Object.fromEntries(pages.map(({ id, content }) => [id, content]))
        expect(pick(contents, Object.keys(texts))).toEqual(texts)
      }
    }
    await vi.waitFor(areAlike, patiently)
    const requests = phone.line.requests.slice(before)
    // Neither after it, nor again when it is over.
    const isBeforePull = (index: number) => index >= 0 && index < requests.findIndex(isPart)
    for (const id of ['new', 'day'])
      expect(requests.findLastIndex(({ body }) => body.includes(`"id":"${id}"`))).toSatisfy(isBeforePull)
  },
)
