import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TokenSource } from '@/shared/cloud'
import {
  getIssueId,
  getRepositoryId,
  type GithubAccountIntegration,
  type GithubItem,
  type GithubRepository,
} from '@/shared/github'
import { ChangeType } from '@/shared/records'
import { GithubCloudService } from '../workers/cloud/github/GithubCloudService'
import { TestWindow } from '../workers/database/testing/TestWindow'
import { GithubIntegration } from '../workers/integrations/github/GithubIntegration'
import type { IntegrationContext } from '../workers/integrations/IntegrationContext'
import { GithubStandIn } from './standIns/GithubStandIn'

const DAY = 86_400_000
const octo = { id: 1, login: 'octo', avatar_url: '' }

let github: GithubStandIn
let window: TestWindow

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  ;[github, window] = await Promise.all([new GithubStandIn().start(), TestWindow.open()])
})
afterEach(async () => {
  github.stop()
  await window.kill()
  expect(github.violations).toEqual([])
})

/** Runner and client with one repository, between the stand-in and a real database. */
async function connect() {
  const { id: vaultId } = await window.createVault()
  const repositoryId = getRepositoryId('acme/app')
  const account: GithubAccountIntegration = {
    id: 'github',
    vaultId,
    type: 'github',
    data: { credentials: github.accessToken, account: octo, repositories: [repositoryId] },
  }
  await window.save(vaultId, 'integrations', { ...account })
  const cloud = new GithubCloudService({ platform: 'desktop', githubApiUrl: github.url } as never, {} as TokenSource)
  const context = {
    emit: () => {},
    invoke: (service: string, operation: string, payload: unknown) =>
      service === 'database' ? window.ask(operation, payload) : cloud.request(payload as never),
  } as unknown as IntegrationContext
  const runner = new GithubIntegration(context)
  const items = async () => (await window.list(vaultId, 'integrationsData')) as unknown as GithubItem[]
  return {
    account,
    mention: runner.operations['github integration fetch issue']!,
    listRepositories: runner.operations['github integration load repositories']!,
    comment: runner.operations['github integration post comment']!,
    processChange: runner.operations['github integration process remote change']!,
    run: () => runner.manualExecute(account),
    setLastRun: (time: number) =>
      window.save(vaultId, 'integrationsData', { id: repositoryId, progress: { syncedAt: time, comparedAt: time } }),
    items,
    openItems: async () => (await items()).filter(({ state }) => state === 'open').map(({ id }) => id),
  }
}

test('after two months away the open items are those that GitHub has', async () => {
  const [closed, deleted] = [github.add(), github.add(), github.add()]
  const { run, setLastRun, openItems } = await connect()
  await run()
  expect(await openItems()).toHaveLength(3)
  await setLastRun(Date.now() - 60 * DAY)
  Object.assign(closed, { state: 'closed', updated_at: new Date(Date.now() - 40 * DAY).toISOString() })
  deleted.isDeleted = true
  github.add({ updated_at: new Date(Date.now() - 40 * DAY).toISOString() })
  await run()
  expect((await openItems()).sort()).toEqual([3, 4].map(number => getIssueId('acme/app', number)))
})

test('only open pull requests are completed, and not with the last requests of the hour', async () => {
  const pulls = ['open', 'closed', 'open'].map(state => github.add({ state, isPull: true }))
  github.remaining = 900
  const { run, items } = await connect()
  const asked = () => github.requests.flatMap(({ path }) => /pulls\/(\d+)/.exec(path)?.[1] ?? [])
  await run()
  expect(await items()).toHaveLength(pulls.length + 1)
  expect(asked()).toEqual([])
  github.remaining = 5000
  await run()
  expect(asked().sort()).toEqual(['1', '3'])
})

test('an open item that the first list left out, as others were closed meanwhile, comes with the next run', async () => {
  for (let number = 1; number <= 102; number++) github.add()
  github.countsPages = true
  github.fault = ({ query }) => {
    if (query.get('page') === '2' && query.get('state') === 'open') github.items[0]!.state = 'closed'
    return null
  }
  const { run, openItems } = await connect()
  await run()
  await run()
  expect(await openItems()).toHaveLength(101)
})

test('a first load goes on after it was cut off, and a repository that GitHub cannot list holds up no other', async () => {
  for (let number = 1; number <= 210; number++) github.add({ state: number % 2 ? 'open' : 'closed' })
  const { account, run, items, openItems } = await connect()
  const repositories = ['acme/huge', 'acme/app'].map(getRepositoryId)
  await window.save(account.vaultId, 'integrations', { id: account.id, data: { repositories } })
  github.fault = ({ path, query }) => (path.includes('huge') || query.has('after') ? 500 : null)
  await run()
  expect(await openItems()).toHaveLength(100)
  github.changeState(github.items[0]!, 'closed')
  github.changeState(github.items[1]!, 'reopened')
  for (const item of github.items.slice(0, 2)) item.updated_at = new Date().toISOString()
  github.fault = ({ path }) => (path.includes('huge') ? 500 : null)
  await run()
  await run()
  expect([(await openItems()).length, (await items()).filter(({ number }) => number).length]).toEqual([105, 210])
})

test('a mentioned issue that has moved does not stay open at its former place', async () => {
  const issue = github.add()
  const { account, run, items, mention } = await connect()
  await window.save(account.vaultId, 'integrations', { id: account.id, data: { repositories: [] } })
  await mention({ config: account, repository: 'acme/app', number: '1' })
  issue.movedTo = github.add().number
  await run()
  expect((await items()).map(({ number }) => number)).toEqual([2])
})

test('an issue that is only mentioned is known as closed too, whatever else is closed to the account', async () => {
  const issue = github.add()
  const { account, run, items, mention } = await connect()
  await window.save(account.vaultId, 'integrations', {
    id: account.id,
    data: { repositories: [getRepositoryId('acme/gone')] },
  })
  await mention({ config: account, repository: 'acme/app', number: '1' })
  github.changeState(issue, 'closed')
  await run()
  expect(await items()).toContainEqual(expect.objectContaining({ number: 1, state: 'closed' }))
})

test('a renamed repository is listed once, under the id by which it was chosen', async () => {
  const { account, items, listRepositories } = await connect()
  await listRepositories({ config: account })
  github.name = 'acme/program'
  await listRepositories({ config: account })
  const found = (await items()).filter(({ type }) => type.endsWith('Repository'))
  const names = (found as unknown as GithubRepository[]).map(({ id, full_name }) => [id, full_name])
  expect(names).toHaveLength(3)
  expect(names).toContainEqual([getRepositoryId('acme/app'), 'acme/program'])
})

test('a limit for bursts is a pause of a minute, and is not pressed', async () => {
  github.add()
  const { account, mention } = await connect()
  github.limitsBursts = true
  const { retryAt = 0 } = await mention({ config: account, repository: 'acme/app', number: '1' })
  expect(retryAt - Date.now()).toBeGreaterThan(50_000)
  expect(github.requests).toHaveLength(1)
})

test("another's comment is news, and one's own that was written at GitHub is not", async () => {
  for (const user of [undefined, octo]) github.comment(github.add(), 'Look', user)
  const { run, items, processChange, account } = await connect()
  await run()
  const process = async () => {
    const found = (await items()).filter(({ type }) => type === 'github_Issue')
    const change = { config: account, source: null, table: '', key: '', type: ChangeType.UPDATE }
    for (const obj of found) await processChange({ ...change, obj })
    return (await items()).filter(({ velnorMeta }) => velnorMeta?.notification).map(({ number }) => number)
  }
  expect(await process()).toEqual([1])
  github.comment(github.items[0]!, 'I see', octo)
  expect(await process()).toEqual([])
})

test('a comment whose answer is lost does not pass for refused, and nobody is told to send another one blindly', async () => {
  const item = github.add()
  const { run, comment, account } = await connect()
  await run()
  const asked = { config: account, repository: 'acme/app', number: '1', body: 'Mine' }
  github.fault = ({ method }) => {
    if (method !== 'POST') return null
    github.comment(item, 'Mine', octo)
    return 500
  }
  expect((await comment(asked)).data).toBeTruthy()
  github.fault = ({ method }) => (method === 'POST' ? 500 : null)
  item.comments.length = 0
  expect(await comment(asked)).toMatchObject({ data: null, status: 500 })
  github.fault = 500
  expect(await comment(asked)).toMatchObject({
    data: null,
    message: expect.stringContaining('may have been posted') as string,
  })
})
