import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { CloudHttp } from '@/shared/cloud'
import { createId, filterIssuesByView, fromAnswer, remoteIdOf } from '@/shared/linear'
import type * as shared from '@/shared/linear'
import { fetchWithinLimits, type OutsideRequest } from '@/shared/outside'
import type { CloudContext } from '../workers/cloud/CloudContext'
import { createLinearOperations } from '../workers/cloud/linear/createLinearOperations'
import { LinearIntegration } from '../workers/integrations/linear/LinearIntegration'
import type { GraphqlRequest } from './standIns/linear/graphqlServer'
import { connection, LinearStandIn } from './standIns/linear/LinearStandIn'

type Row = { id: string; data?: object }
type Asked = { table: string; payload: { id: string; ids: string[]; entity: Row & Row[] } }

const linear = new LinearStandIn()
const [eng, des] = linear.teams
const teams = ['eng', 'des'].map(id => createId('linear_ATeam', 'acme', id))
const viewOf = (...filters: shared.LinearViewFilter[]) => ({ id: 'view', filters }) as shared.LinearViewDefinition

// Every mixture of values, and of their lack.
for (let index = 0; index < 84; index++) {
  linear.add({
    state: linear.states[index % 7],
    priority: index % 5,
    assignee: linear.users[index % 3],
    project: linear.projects[(index >> 1) % 3],
    cycle: linear.cycles.slice(0, 2)[(index >> 2) % 3],
    labels: linear.labels.slice(0, 2).filter((_, bit) => index & (1 << bit)),
  })
}

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await linear.start()
})
afterEach(() => {
  linear.fault = null
  expect(linear.violations.splice(0)).toEqual([])
})
afterAll(() => linear.stop())

/** Runner and transport, between the stand-in and tables in memory. */
async function connect(views: shared.LinearViewDefinition[] = []) {
  const first = {
    id: 'linear',
    type: 'linear',
    vaultId: 'vault',
    data: { credentials: { accessToken: linear.accessToken }, teams, views },
  }
  const items = new Map<string, Row>()
  let record = first as shared.LinearIntegrationRecord
  const database: Record<string, (asked: Asked['payload']) => unknown> = {
    'database retireve': () => structuredClone(record),
    'database save': ({ entity }) => (record = { ...record, ...entity, data: { ...record.data, ...entity.data } }),
    'database list by query': () => [...items.values()],
    'database list ids': () => [...items.keys()],
    'database list by ids': ({ ids }) => ids.flatMap(id => items.get(id) ?? []),
    'database create bulk': ({ entity }) => entity.forEach(row => items.set(row.id, row)),
    'database delete bulk': ({ entity }) => entity.forEach(row => items.delete(row.id)),
  }
  const context = {
    $config: { platform: 'desktop', linearApiUrl: linear.url },
    invoke: async (service: string, operation: string, payload: unknown) => {
      if (service === 'database') return database[operation]!((payload as Asked).payload)
      return await (service === 'cloudService'
        ? cloud[operation]!(payload)
        : fetchWithinLimits(payload as OutsideRequest))
    },
  } as unknown as CloudContext
  const tokens = { current: () => Promise.resolve('ours') }
  const backend = { tokens, request: () => Promise.resolve({ status: 403 }) } as unknown as CloudHttp
  const cloud = createLinearOperations(context, backend) as unknown as Record<string, (payload: unknown) => unknown>
  const runner = new LinearIntegration(context)
  const run = () => runner.manualExecute(record)
  await run()
  const ids = (kind: string) => [...items.keys()].filter(id => id.startsWith(kind))
  return { items, ids, run, record: () => record, ask: runner.operations as Required<typeof runner.operations> }
}

test('Linear and the window agree on every kind of condition', async () => {
  const { ask, record } = await connect()
  const preview = async (view: shared.LinearViewDefinition) =>
    fromAnswer(await ask['linear get view preview issues']({ integration: record(), view }))
  const all = await preview(viewOf())
  const inTeam = (kind: string, ...ids: string[]) => ids.map(id => `linear_A${kind}/acme/eng/${id}`)
  const values = {
    state: inTeam('State', 'eng-1', 'eng-6'),
    stateType: ['canceled', 'started'],
    priority: ['linear_APriority/acme/0', 'linear_APriority/acme/2'],
    labels: ['linear_ALabel/acme/bug', 'linear_ALabel/acme/speed'],
    assignee: [null, ...inTeam('User', 'bob')],
    project: [null, ...inTeam('Project', 'apollo')],
    cycle: [null, ...inTeam('Cycle', 'eng-c1')],
  }
  for (const [property, both] of Object.entries(values)) {
    for (const operation of property === 'labels' ? ['in', 'nin', 'includes'] : ['in', 'nin']) {
      for (const value of [both, both.slice(0, 1), both.slice(1)]) {
        const view = viewOf({ property, operation, value })
        const local = filterIssuesByView(all, view)
        expect(await preview(view), JSON.stringify(view)).toEqual(local)
        expect(local.length % all.length).not.toBe(0)
      }
    }
  }
})

test('a team that fails stops no other, and what it missed comes with the next run', async () => {
  const { items, run, record } = await connect([
    viewOf({ property: 'priority', operation: 'in', value: ['linear_APriority/acme/1'] }),
  ])
  const { lastRunTimestamp } = record()
  onTestFinished(() => void linear.issues.splice(84))
  const [wanted, unwanted] = [1, 2].map(priority =>
    linear.add({ team: des, priority, updatedAt: new Date().toISOString() }),
  )
  Object.assign(linear.projects[0]!, { name: 'Renamed', updatedAt: new Date(Date.now() - 60_000).toISOString() })
  linear.fault = ({ body }) => ((body as GraphqlRequest).variables.teamId === 'eng' ? 429 : null)
  await run()
  expect(record()).toMatchObject({ lastRunTimestamp, failure: expect.stringContaining('pause') as string })
  expect(items.get('linear_AProject/acme/des/apollo')).toMatchObject({ name: 'Renamed' })
  expect([wanted, unwanted].map(issue => items.has(`linear_BIssue/acme/des/${issue!.id}`))).toEqual([true, false])

  linear.fault = null
  linear.change(wanted!, { team: eng, priority: 4 })
  await run()
  expect(record().failure).toBeNull()
  expect(items.get('linear_AProject/acme/eng/apollo')).toMatchObject({ name: 'Renamed' })
  expect([...items.keys()].filter(id => remoteIdOf(id) === wanted!.id)).toEqual([
    `linear_BIssue/acme/eng/${wanted!.id}`,
  ])
  expect([1, 2, 3].map(position => items.get(`linear_AState/acme/eng/eng-${position}`))).toMatchObject([
    { progress: 0 },
    { progress: 1 / 3 },
    { progress: 2 / 3 },
  ])
})

test('a team that is gone is told of, and the others are asked for their changes alone', async () => {
  const { run, record, ids } = await connect([viewOf()])
  onTestFinished(() => void linear.issues.splice(84))
  const [closed] = linear.teams.splice(1, 1)
  await run()
  expect(record()).toMatchObject({ failure: 'Linear no longer shows one of the chosen teams.' })
  const lastRunTimestamp = (record().lastRunTimestamp ?? 0) - 60_000
  record().lastRunTimestamp = lastRunTimestamp
  await run()
  expect(record().lastRunTimestamp).toBeGreaterThan(lastRunTimestamp)

  // As if it had been changed while the team was closed.
  const issue = linear.add({ team: des })
  linear.teams.splice(1, 0, closed!)
  await run()
  await run()
  expect(record().failure).toBeNull()
  expect(ids('linear_BIssue')).toContain(`linear_BIssue/acme/des/${issue.id}`)
})

test.each([
  ['the changes', Date.now()],
  ['everything', 0],
  ['everything, as the clock ran ahead before', Date.now() + 86_400_000],
])('an archived issue leaves its views, and a restored one is back (a run for %s)', async (_, time) => {
  const { items, ids, run, record } = await connect([viewOf()])
  const shown = () =>
    filterIssuesByView(
      ids('linear_BIssue').map(id => items.get(id)!),
      viewOf(),
    )
  const issue = linear.issues[0]!
  issue.archivedAt = new Date().toISOString()
  record().lastRunTimestamp = time
  await run()
  expect([ids('linear_BIssue').length, shown().length]).toEqual([84, 83])
  linear.change(issue, { archivedAt: null })
  await run()
  expect(shown()).toHaveLength(84)
})

test('a view that could not be loaded is made up for', async () => {
  const { ask, ids, run, record } = await connect()
  record().data.views = [viewOf()]
  linear.fault = 500
  await ask['linear load views issues']({ integration: record(), views: [{ id: 'view' }] })
  // As a view that is still empty does it.
  await ask['linear load views issues']({ integration: record(), views: [] })
  expect(record().failure).toBeTruthy()
  linear.fault = null
  await run()
  expect(ids('linear_BIssue')).toHaveLength(84)
})

test('a team that is no longer chosen leaves nothing, though it was just being loaded', async () => {
  const { items, ids, run, record } = await connect([viewOf()])
  onTestFinished(() => void (record().data.teams = teams))
  const ofDesign = () => ids('linear_').filter(id => id.split('/')[2] === 'des' && id.split('/').length === 4)
  expect(ofDesign()).not.toEqual([])
  linear.fault = ({ body }) => {
    if ((body as GraphqlRequest).variables.teamId !== 'des') return null
    // As the database does it.
    record().data.teams = teams.slice(0, 1)
    for (const id of ofDesign()) items.delete(id)
    return (linear.fault = null)
  }
  await run()
  expect(ofDesign()).toEqual([])
})

test('an issue that has moved to a team that is not chosen leaves the former one when it is looked at', async () => {
  const { ask, ids, run, record } = await connect([viewOf()])
  const issue = linear.issues[0]!
  onTestFinished(() => linear.change(issue, { team: eng }))
  linear.change(issue, { team: linear.teams[2] })
  await run()
  await ask['linear get issue']({ integration: record(), issueId: issue.id })
  expect(ids('linear_BIssue').filter(id => remoteIdOf(id) === issue.id)).toEqual([`linear_BIssue/acme/ops/${issue.id}`])
})

test('after two months away the issues are those that Linear has', async () => {
  onTestFinished(() => void linear.issues.splice(84))
  const long = new Date(Date.now() - 40 * 86_400_000).toISOString()
  const [done, moved, deleted] = [linear.add(), linear.add(), linear.add()]
  const { items, ids, run, record } = await connect([viewOf()])
  record().lastRunTimestamp = Date.now() - 60 * 86_400_000
  Object.assign(done, { state: linear.stateOf(eng!, 'Done'), updatedAt: long })
  Object.assign(moved, { team: linear.teams[2], state: linear.stateOf(linear.teams[2]!, 'Todo'), updatedAt: long })
  linear.issues.splice(linear.issues.indexOf(deleted), 1)
  await run()
  const stored = ids('linear_BIssue').map(id => items.get(id) as shared.LinearIssueRecord)
  const find = ({ id }: { id: string }) => stored.filter(issue => remoteIdOf(issue.id) === id)
  expect([done, moved, deleted].map(find)).toMatchObject([
    [{ stateType: 'completed' }],
    [{ team: 'linear_ATeam/acme/ops' }],
    [{ archivedAt: expect.any(String) as string }],
  ])
})

test('a change whose answer is lost does not pass for refused, and a finished issue is known as that at once', async () => {
  const { ask, items, run, record } = await connect([viewOf()])
  onTestFinished(() => void linear.issues.splice(84))
  const issue = linear.add()
  await run()
  const state = linear.stateOf(eng!, 'Done')
  linear.fault = ({ body }) => {
    if (!(body as GraphqlRequest).query.includes('UpdateIssue')) return null
    linear.change(issue, { state })
    return 500
  }
  const change = { integration: record(), issueId: issue.id, payload: { stateId: state.id } }
  expect(await ask['linear update issue'](change)).toBe(true)
  expect(items.get(`linear_BIssue/acme/eng/${issue.id}`)).toMatchObject({ stateType: 'completed' })
})

test('an issue tells whose it is, though that person is in no team', async () => {
  onTestFinished(() => void linear.issues.splice(84))
  linear.add({ assignee: linear.former })
  const { items } = await connect([viewOf()])
  expect(items.get('linear_AUser/acme/eng/dora')).toMatchObject({ displayName: 'dora', isAssignable: false })
  expect(items.get('linear_AUser/acme/eng/bob')).toMatchObject({ isAssignable: true })
})

test('an issue has all of its comments, and its text in markdown', async () => {
  onTestFinished(() => void linear.issues.splice(84))
  const comments = Array.from({ length: 150 }, (_, id) => ({ id: `${id}`, bodyData: '{}', body: '' }))
  const history = connection(() => [{ id: 'h', createdAt: '', archived: null }])
  const description = 'Look: ![](https://files.example/1?signature=x)'
  linear.add({ comments: connection(() => comments), history, description })
  const { ask, record } = await connect()
  const asked = { integration: record(), issueId: 'issue-85', teamId: 'eng' }
  expect(fromAnswer(await ask['linear get issue'](asked))).toMatchObject({
    mdContent: 'Look: ![](https://files.example/1)',
  })
  const activity = fromAnswer(await ask['linear get comments and history'](asked))
  expect([activity.comments.length, activity.history.length]).toEqual([150, 1])
  expect(activity.signedFiles).toEqual(['https://files.example/1?signature=x'])
})

test('only an issue that Linear does not know is null, and a token that cannot be renewed is told', async () => {
  const { ask, run, record } = await connect()
  const getIssue = (identifier: string) => ask['linear get issue']({ integration: record(), identifier })
  expect(await getIssue('ENG-999')).toEqual({ data: null })
  expect(await ask['linear search issues']({ integration: record(), query: 'Issue 84' })).toMatchObject({
    data: [{ parent: null }],
  })
  linear.fault = 500
  expect(await getIssue('ENG-1')).toEqual({ failure: 'refused' })
  linear.fault = 401
  await run()
  expect(record().authStatus).toBe('unauthorized')
})
