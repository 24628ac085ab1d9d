/*
 * Runs calendar feeds through the processor and the real runners against a test database, where
 * only the download is faked. Each test opens a vault with openVault, adds feeds to it, and then
 * looks at the stored events, the state of the sources or the number of downloads. Feeds are run
 * one at a time by run, or by a pass of the processor over what is due.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { RuntimeConfig } from '@/shared/config'
import { createSymmetricKey, createUserPrivateKeys, encryptUserPrivateKeys } from '@/shared/encryption'
import { createFeedSource } from '@/shared/integrations'
import type { Integration, Vault } from '@/shared/records'
import { TestWindow } from '../database/testing/TestWindow'
import { createRunners } from './createRunners'
import type { IntegrationContext } from './IntegrationContext'
import { IntegrationProcessor } from './IntegrationProcessor'

const meeting = (uid: string, summary = uid) =>
  `BEGIN:VEVENT\nUID:${uid}\nDTSTART:21000101\nSUMMARY:${summary}\nEND:VEVENT\n`
/**
 * Without events this is still a complete calendar. So a 500 with such a body would empty the
 * vault if its status were not heeded.
 */
const feedOf = (events: string, status = 200) => ({
  status,
  body: new TextEncoder().encode(`BEGIN:VCALENDAR\nX-WR-CALNAME:Team\n${events}END:VCALENDAR`),
})

/** The runners on a real database. */
async function openVault(fields: Partial<Vault> = {}) {
  const window = await TestWindow.open()
  onTestFinished(() => window.kill())
  const { id: vaultId } = await window.createVault(fields)
  const download = vi.fn((): unknown => feedOf(meeting('a') + meeting('b')))
  const eventWrites: string[] = []
  const context = {
    $config: { platform: 'desktop' } as RuntimeConfig,
    emit: () => {},
    invoke(service: string, operation: string, payload: { table?: string }) {
      // Whatever is asked of the events table counts as a write unless its name contains list, so
      // reading the events does not fill the log.
      if (payload.table === 'events' && !operation.includes('list')) eventWrites.push(operation)
      // Requests to any other service get the feed, whatever they ask for.
      return service === 'database' ? window.ask(operation, payload) : download()
    },
  } as unknown as IntegrationContext
  const processor = new IntegrationProcessor(context, createRunners(context))

  async function addFeed(fields: Partial<Integration> = {}) {
    const source = { ...createFeedSource(vaultId, 'webcal://example.com/team.ics'), ...fields }
    await window.save(vaultId, 'integrations', { ...source })
    return {
      run: () => processor.manualProcessIntegration(vaultId, source.id),
      remove: () => window.ask('database delete', { table: 'integrations', vaultId, entity: source.id }),
    }
  }
  const summaries = async () => (await window.list(vaultId, 'events')).map(({ summary }) => summary).sort()
  return {
    window,
    processor,
    download,
    eventWrites,
    addFeed,
    summaries,
    sources: () => window.list(vaultId, 'integrations'),
  }
}

test('the events follow the feed, and nothing is written while it stays the same or fails', async () => {
  const { download, eventWrites, addFeed, summaries, sources } = await openVault()
  const feed = await addFeed()
  await feed.run()
  expect(await sources()).toMatchObject([{ status: 'sleep', data: { calendar: { name: 'Team', state: 'visible' } } }])

  // The first run had to store both events, so the log starts anew here.
  eventWrites.length = 0
  await feed.run()
  download.mockReturnValue(feedOf('', 500))
  await feed.run()
  expect(eventWrites).toEqual([])
  expect(await sources()).toMatchObject([{ status: 'error', failure: 'The calendar is not available (error 500).' }])

  download.mockReturnValue(feedOf(meeting('a', 'renamed') + meeting('c')))
  await feed.run()
  // The same uid with a new title changes a in place, b is missing from the feed and goes, and c
  // is new.
  expect(await summaries()).toEqual(['c', 'renamed'])
  expect(await sources()).toMatchObject([{ status: 'sleep', failure: null }])
})

test('two feeds with the same events keep their own', async () => {
  const { addFeed, summaries } = await openVault()
  const [first, second] = [await addFeed(), await addFeed()]
  // Both feeds hold the uids a and b and are stored at the same time. One of each must outlast the
  // removal of the first source.
  await Promise.all([first.run(), second.run()])
  await first.remove()
  expect(await summaries()).toEqual(['a', 'b'])
})

test('a source that is removed during its run stays removed', async () => {
  const { download, addFeed, summaries, sources } = await openVault()
  const feed = await addFeed()
  // The source is deleted while its download is under way, so the run still gets an event to
  // store. Neither that event nor the record may come back.
  download.mockImplementation(() => feed.remove().then(() => feedOf(meeting('a'))))
  await feed.run()
  expect([await sources(), await summaries()]).toEqual([[], []])
})

test('a pass runs what is due or was cut off, once, whatever fails beside it', async () => {
  const { processor, download, addFeed, sources } = await openVault()
  await addFeed()
  await addFeed({ lastRunTimestamp: 0 })
  await addFeed({ lastRunTimestamp: 0 })
  await addFeed({ status: 'processing' })
  // This one ran while the clock was ahead.
  await addFeed({ lastRunTimestamp: Date.now() + 86_400_000 })
  // One download fails, and the later ones fall back to the usual feed. That gives the single
  // error among the states below.
  download.mockReturnValueOnce({ status: -1, failure: 'unreachable' })
  await Promise.all([processor.process(true), processor.process()])
  // Two passes overlap here. With five sources, four downloads mean that one was left alone and
  // that the passes did not double the work.
  expect(download).toHaveBeenCalledTimes(4)
  expect((await sources()).map(({ status }) => status).sort()).toEqual(['error', 'sleep', 'sleep', 'sleep', 'sleep'])
})

test('a locked vault is asked for nothing until it is unlocked', async () => {
  const { window, processor, download, addFeed } = await openVault({ type: 'remote' })
  await addFeed({ lastRunTimestamp: 0 })
  const key = createSymmetricKey()
  const privateKeys = encryptUserPrivateKeys(createUserPrivateKeys(), key)
  await window.save('', 'users', { id: 'me', email: 'me@velnor', privateKeys })
  // The lock follows the saved user record with some delay. A pass before it would still find the
  // vault open and download the feed, which is due.
  await vi.waitUntil(() => window.controller.keys.isLocked)
  await processor.process(true)
  expect(download).not.toHaveBeenCalled()

  // This is the key that encrypted the private keys above. The feed is still due, so the next pass
  // fetches it once.
  await window.ask('database unlock encrypted vaults', { data: key })
  await processor.process()
  expect(download).toHaveBeenCalledTimes(1)
})
