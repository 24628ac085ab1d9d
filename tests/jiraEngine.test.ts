import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CloudHttp, TokenSource } from '@/shared/cloud'
import { loadsIdOf, type JiraIntegrationRecord, type JiraIssueRecord, type JiraLoads } from '@/shared/jira'
import type { Integration } from '@/shared/records'
import { fetchWithinLimits, type OutsideRequest } from '@/shared/outside'
import type { CloudContext } from '../workers/cloud/CloudContext'
import { JiraCloudService } from '../workers/cloud/jira/JiraCloudService'
import { JiraTransport } from '../workers/cloud/jira/JiraTransport'
import { TestWindow } from '../workers/database/testing/TestWindow'
import type { IntegrationContext } from '../workers/integrations/IntegrationContext'
import { JiraProcessor } from '../workers/integrations/jira/JiraProcessor'
import { eventually } from './harness/eventually'
import { JiraStandIn } from './standIns/JiraStandIn'

const DAY = 86_400_000

let jira: JiraStandIn
/** Milliseconds. */
let patience = 30_000
let window: TestWindow

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  ;[jira, window] = await Promise.all([new JiraStandIn().start(), TestWindow.open()])
})
afterEach(async () => {
  jira.stop()
  await window.kill()
  // Comes after both have been shut down, so that a failure here leaves neither of them running.
  // It fails a test whose own expectations all held.
  expect(jira.violations).toEqual([])
})

/** Runner and client with two chosen projects, between the stand-in and a real database. */
async function connect(chosen = ['MOON', 'MARS']) {
  const { id: vaultId } = await window.createVault()
  // MOON gets the number 10000 and MARS 10001, and these return in expected ids such as
  // jira_AStatus/site/10001/5. Both projects are stored in any case; chosen decides only on
  // syncEnabled.
  const projects = ['MOON', 'MARS'].map((key, index) => ({
    id: `jira_AProject/site/1000${index}`,
    key,
    syncEnabled: chosen.includes(key),
  }))
  const credentials = { accessToken: jira.accessToken, refreshToken: '', expiryDate: Date.now() + 3600_000 }
  const integration: JiraIntegrationRecord = {
    id: 'jira',
    vaultId,
    type: 'jira',
    authStatus: 'authorized',
    data: { credentials, projects, clouds: [{ id: 'site', url: jira.url }] },
  }
  await window.save(vaultId, 'integrations', { ...integration })

  const refusals: unknown[] = []
  const context = {
    $config: { platform: 'desktop', jiraApiUrl: jira.url },
    // Service and operation are dropped and only the event is kept, so the length of refusals
    // counts whatever is emitted through this context.
    emit: (_service: string, _operation: string, event: unknown) => void refusals.push(event),
    // Calls part by service name: to the database, out over the network, or to the cloud operation
    // of that name. patience is read at each network call and stands after the spread, so it
    // overrides a timeout in the payload and can be changed between two edits. cloud is declared
    // further down because its service needs this context first; nothing may reach the last branch
    // before that.
    async invoke(service: string, operation: string, payload: unknown) {
      if (service === 'database') return window.ask(operation, payload)
      if (service === 'deviceService') return fetchWithinLimits({ ...(payload as OutsideRequest), timeout: patience })
      return await cloud[operation]!(payload)
    },
  } as unknown as IntegrationContext & CloudContext
  const { operations } = new JiraCloudService(new JiraTransport(context, {} as TokenSource), {} as CloudHttp)
  const cloud = operations as unknown as Record<string, (payload: unknown) => unknown>
  const runner = new JiraProcessor(context)

  const items = () => window.list(vaultId, 'integrationsData')
  const issues = async () =>
    (await items()).filter(({ type }) => type === 'jira_BIssue') as unknown as JiraIssueRecord[]
  return {
    vaultId,
    runner,
    integration,
    refusals,
    items,
    issues,
    edit: runner.operations['jira integration save issue']!,
    // Passes the record made above, not the stored one, so credentials saved to the database later
    // do not reach a run started this way.
    run: () => runner.manualExecute(integration),
    // A new processor lacks what the first one held in memory and has only the database and Jira
    // to go by.
    runAfterRestart: () => new JiraProcessor(context).manualExecute(integration),
    setLastRun: (lastRunTimestamp: number) =>
      window.save(vaultId, 'integrationsData', { id: loadsIdOf('jira'), lastRunTimestamp }),
    keys: async () => (await issues()).map(({ key }) => key).sort(),
    loads: async () => (await items()).find(({ id }) => id === loadsIdOf('jira')) as JiraLoads,
    account: async () => (await window.list(vaultId, 'integrations'))[0] as unknown as Integration,
  }
}

test('a project that is closed to the account holds up no other, and is whole when it is open again', async () => {
  for (const key of ['MOON-1', 'MARS-1']) jira.add(key)
  const { run, keys, loads, account } = await connect()
  await run()
  jira.closed.add('MOON')
  for (const key of ['MOON-2', 'MARS-2']) jira.add(key, { updated: Date.now() })
  await run()
  // MARS-2 has arrived although MOON was closed in the same run, and MOON-1 from the first run is
  // kept.
  expect(await keys()).toEqual(['MARS-1', 'MARS-2', 'MOON-1'])
  expect(await account()).toMatchObject({ failure: 'Jira gives no access to MOON.' })

  jira.closed.add('MARS')
  await run()
  expect(await account()).toMatchObject({ failure: 'Jira gives no access to MARS, MOON.' })

  jira.closed.clear()
  // Dates the change about an hour before even the first run. A search for what changed since one
  // of these runs would pass it over, so MOON has to be read further back once it is open again.
  jira.issues.get('MOON-2')!.updated -= 3600_000
  await run()
  expect(await keys()).toEqual(['MARS-1', 'MARS-2', 'MOON-1', 'MOON-2'])
  expect([await account(), await loads()]).toMatchObject([{ failure: null }, { updateProgress: null }])
})

test('an issue that is only mentioned is known as done too, though the chosen project is closed', async () => {
  jira.add('MARS-1')
  const { runner, integration, run, issues } = await connect(['MOON'])
  const project = { id: 'jira_AProject/site/10001', key: 'MARS' }
  // MARS is not chosen here, so it is this single request that brings MARS-1 into the database.
  // The run below must still look it up by itself, while the one chosen project gives no access.
  await runner.operations['jira integration get issue']!({ integration, project, key: 'MARS-1' })
  jira.change('MARS-1', { status: '5' })
  jira.closed.add('MOON')
  await run()
  expect((await issues())[0]?.properties.status).toBe('jira_AStatus/site/10001/5')
})

test('after two months away the open issues are those that Jira has', async () => {
  const long = Date.now() - 70 * DAY
  for (const number of [1, 2, 3, 4]) jira.add(`MOON-${number}`, { assignee: 'ann', updated: long })
  const { run, issues, setLastRun } = await connect(['MOON'])
  await run()
  // Sets the scene on a time line: the issues were last changed 70 days ago, the last run was 60
  // days ago, and the changes below are dated 40 days ago. MOON-4 keeps its old date, so it has to
  // stay open without turning up among the changes.
  await setLastRun(Date.now() - 60 * DAY)
  jira.change('MOON-1', { status: '5' })
  jira.move('MOON-2', 'MARS-1')
  jira.issues.delete('MOON-3')
  jira.add('MOON-5')
  for (const issue of jira.issues.values()) if (issue.key !== 'MOON-4') issue.updated = Date.now() - 40 * DAY
  await run()
  // An issue can leave the open ones in two ways: marked as gone, like the deleted MOON-3, or with
  // status 5, like MOON-1. MOON-2 lives on as MARS-1 and must not be counted under both keys.
  const open = (await issues()).filter(({ isGone, properties }) => !isGone && !properties.status.endsWith('/5'))
  expect(open.map(({ key }) => key).sort()).toEqual(['MARS-1', 'MOON-4', 'MOON-5'])
  // MOON-4 and MOON-5 are the two; the moved issue must have taken on the project 10001 along with
  // its new key.
  expect(open.filter(({ properties }) => properties.project.endsWith('/10000'))).toHaveLength(2)
})

test('by a clock that is ahead, no change is missed', async () => {
  jira.clockOffset = -20 * 60_000
  const { run, keys } = await connect()
  await run()
  jira.add('MARS-1', { updated: jira.now })
  await run()
  expect(await keys()).toEqual(['MARS-1'])
})

test('an issue tells whose it is, though nobody can give that person another one', async () => {
  jira.add('MOON-1', { assignee: 'dora' })
  const { run, items } = await connect()
  await run()
  expect(await items()).toContainEqual(
    expect.objectContaining({
      id: 'jira_AUser/site/10000/dora',
      isAssignable: false,
      user: expect.objectContaining({ displayName: 'Dora Dunn' }) as unknown,
    }),
  )
})

test("a colleague's comment on an issue of mine is news, once, and my own is not", async () => {
  // Ann is the user of the account. MOON-1 and MOON-2 are hers and MOON-3 is not, so of the three
  // comments below only the one on MOON-1 is both on her issue and by someone else.
  for (const [key, reporter] of Object.entries({ 'MOON-1': 'ann', 'MOON-2': 'ann', 'MOON-3': 'cleo' }))
    jira.add(key, { fields: { reporter: { accountId: reporter } } })
  const { vaultId, run, issues } = await connect(['MOON'])
  await run()
  const news = async () => (await issues()).filter(({ notification }) => notification).map(({ key }) => key)
  for (const key of ['MOON-1', 'MOON-3']) jira.comment(key, 'Done?')
  jira.comment('MOON-2', 'Done!', 'ann')
  await run()
  expect(await news()).toEqual(['MOON-1'])

  const [{ id }] = (await issues()) as [JiraIssueRecord]
  // Marks the news as seen. The next run finds the same comment in Jira and must not raise it
  // again; only a further comment may.
  await window.save(vaultId, 'integrationsData', { id, notification: false })
  await run()
  expect(await news()).toEqual([])
  jira.comment('MOON-1', 'Well?')
  await run()
  expect(await news()).toEqual(['MOON-1'])
  // Whoever answers has seen it.
  jira.comment('MOON-1', 'Yes', 'ann')
  await run()
  expect(await news()).toEqual([])
})

test('what changes after the clock ran ahead arrives', async () => {
  const { run, keys, setLastRun } = await connect()
  await run()
  // With the last run a day in the future, a search for changes since then would find nothing
  // until tomorrow.
  await setLastRun(Date.now() + 86_400_000)
  jira.add('MARS-1', { updated: Date.now() })
  await run()
  expect(await keys()).toEqual(['MARS-1'])
})

test('a first load goes on though the issue up to which it had come is gone', async () => {
  for (let number = 1; number <= 60; number++) jira.add(`MARS-${number}`, { assignee: 'bob' })
  const { run, keys } = await connect()
  // Fails every request for a further page, so the first run ends with one page of 50 issues.
  jira.fault = ({ query }) => (query.has('nextPageToken') ? 500 : null)
  await run()
  expect(await keys()).toHaveLength(50)
  jira.fault = null
  jira.issues.delete('MARS-11')
  await run()
  // Counted down from MARS-60, the fiftieth issue is MARS-11, the one deleted in between. Jira now
  // has 59, so 60 means that the ten remaining ones have arrived and that MARS-11 is still stored.
  expect(await keys()).toHaveLength(60)
})

test.each([
  { there: { status: '3' }, changes: { status: 'jira_AStatus/site/10000/3', transition: { id: '21' } } },
  // Jira has them in an order of its own.
  { there: { labels: ['risky', 'early'] }, changes: { labels: ['risky', 'early'] } },
])('an edit that Jira has taken does not pass for refused when its answer is lost: $there', async edited => {
  jira.add('MOON-1', { labels: ['risky'] })
  const { run, integration, refusals, issues, edit } = await connect()
  await run()
  const [old] = (await issues()) as [JiraIssueRecord]
  const record = { ...old, properties: { ...old.properties, ...edited.changes } }
  // The line breaks with the answer to the edit, and is back some seconds later.
  let isCut = false
  jira.fault = ({ method }) => {
    // Stays true from the first write on, so the reads that could tell whether the edit was taken
    // are cut as well. The edit has to go on asking until the timer clears the fault.
    isCut ||= method !== 'GET'
    return isCut ? 'cut' : null
  }
  setTimeout(() => (jira.fault = null), 2000)
  await edit({ integration, record, old, mods: { properties: edited.changes } })
  expect(jira.issues.get('MOON-1')).toMatchObject(edited.there)
  // The expectation before this one shows that Jira did take the edit, so any event here would be
  // a false alarm.
  expect(refusals).toEqual([])
})

test.each([
  { name: 'was taken', status: '3', faults: 1, told: 0 },
  { name: 'never arrived', status: '1', faults: 5, told: 1 },
])(
  'an edit without an answer that $name neither hides the next one nor is lost untold',
  async ({ status, faults, told }) => {
    jira.add('MOON-1', { assignee: 'ann' })
    const { vaultId, run, integration, refusals, issues, edit } = await connect()
    await run()
    const [old] = (await issues()) as [JiraIssueRecord]
    const started = { status: 'jira_AStatus/site/10000/3', transition: { id: '21' } }
    const first = { ...old, properties: { ...old.properties, ...started } }
    const second = { ...first, properties: { ...first.properties, assignee: null } }
    // The database already shows both edits before either is sent. Taking back the first must
    // therefore leave the second one's assignee alone.
    await window.save(vaultId, 'integrationsData', { id: old.id, properties: second.properties })

    let shown: Promise<JiraIssueRecord[]> | undefined
    // The second edit goes out as a PUT, and at that moment the stored issue is read, to see that
    // settling the first has not hidden the second. The counter goes down with every request,
    // reads included: one cut connection in the first case, five answers of 500 in the other.
    jira.fault = ({ method }) => {
      if (method === 'PUT') shown = issues()
      return faults-- > 0 ? (told ? 500 : 'cut') : null
    }
    await Promise.all([
      edit({ integration, record: first, old, mods: { properties: started } }),
      edit({ integration, record: second, old: first, mods: { properties: { assignee: null } } }),
    ])
    // Fails also if no PUT was sent, as shown is then undefined and not null.
    expect((await shown)?.[0]?.properties.assignee).toBeNull()
    expect(jira.issues.get('MOON-1')).toMatchObject({ status, assignee: null })
    expect((await issues())[0]?.properties.status).toBe(`jira_AStatus/site/10000/${status}`)
    expect(refusals).toHaveLength(told)
  },
  40_000,
)

test('an edit on which Jira is late is not known yet, and neither taken back nor sent again', async () => {
  jira.add('MOON-1', { assignee: 'ann' })
  const { run, integration, refusals, issues, edit, vaultId } = await connect()
  await run()
  const [old] = (await issues()) as [JiraIssueRecord]
  const record = { ...old, properties: { ...old.properties, assignee: null } }
  await window.save(vaultId, 'integrationsData', { id: old.id, properties: record.properties })
  // The edit gives up after half a second, before the late answer comes. The patience is restored
  // before the run, which needs the normal time.
  patience = 500
  jira.fault = ({ method }) => (method === 'PUT' ? 'late' : null)
  await edit({ integration, record, old, mods: { properties: { assignee: null } } })
  patience = 30_000
  // The one event says isOpen: the outcome is unknown, which is different from a refusal. The run
  // after it may neither add a second event nor send another PUT.
  expect(refusals).toEqual([expect.objectContaining({ data: expect.objectContaining({ isOpen: true }) as object })])
  await run()
  expect(refusals).toHaveLength(1)
  expect((await issues())[0]?.properties.assignee).toBeNull()
  expect(jira.requests.filter(({ method }) => method === 'PUT')).toHaveLength(1)
})

// The first event, that the outcome is open, comes in both cases. A second one follows only where
// Jira turns out not to have the edit.
test.each([
  { name: 'takes in the end', isTaken: true, told: 1 },
  { name: 'never takes', isTaken: false, told: 2 },
])(
  'an edit on which Jira is late, and that it $name, is not forgotten over the next one',
  async ({ isTaken, told }) => {
    jira.add('MOON-1', { assignee: 'ann' })
    const { run, integration, refusals, issues, edit, vaultId } = await connect()
    await run()
    const [old] = (await issues()) as [JiraIssueRecord]
    const first = { ...old, properties: { ...old.properties, assignee: null } }
    const second = { ...first, properties: { ...first.properties, labels: ['risky'] } }
    patience = 500
    jira.fault = ({ method }) => (method === 'PUT' ? 'silence' : null)
    await edit({ integration, record: first, old, mods: { properties: { assignee: null } } })
    patience = 30_000
    jira.fault = null
    await window.save(vaultId, 'integrationsData', { id: old.id, properties: second.properties })
    await edit({ integration, record: second, old: first, mods: { properties: { labels: ['risky'] } } })
    await run()
    // The second edit and this run have both gone through, yet the first edit is still undecided:
    // too little time has passed to call it refused.
    expect(refusals).toHaveLength(1)

    if (isTaken) jira.change('MOON-1', { assignee: null })
    // Date.now() in the argument still gives the real time, as the spy passes calls on until it
    // has a return value. From then on the clock stands still three minutes ahead, and it is
    // restored right after the run.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 3 * 60_000)
    await run()
    vi.mocked(Date.now).mockRestore()
    expect(refusals).toHaveLength(told)
    const { assignee, labels } = (await issues())[0]!.properties
    // The labels of the second edit stay in both cases; only the assignee goes back to its old
    // value if Jira never took the change.
    expect([assignee, labels]).toEqual([isTaken ? null : old.properties.assignee, ['risky']])
  },
)

test('an edit without an answer is told of after a restart, also when a run has read its issue meanwhile', async () => {
  jira.add('MOON-1', { assignee: 'ann' })
  const { run, runAfterRestart, integration, refusals, issues, edit, vaultId } = await connect()
  await run()
  const [old] = (await issues()) as [JiraIssueRecord]
  const record = { ...old, properties: { ...old.properties, assignee: null } }
  await window.save(vaultId, 'integrationsData', { id: old.id, properties: record.properties })
  jira.fault = ({ method }) => (method === 'PUT' ? 'silence' : null)
  void edit({ integration, record, old, mods: { properties: { assignee: null } } })
  await eventually(() => expect(jira.requests.some(({ method }) => method === 'PUT')).toBe(true))
  // Gives the run a reason to read the issue, whose assignee in Jira is still the old one. The
  // first processor must not let that overwrite the edit it is waiting for.
  jira.change('MOON-1', { summary: 'Changed meanwhile' })
  await run()
  expect((await issues())[0]?.properties.assignee).toBeNull()

  await runAfterRestart()
  // The new processor can know of the edit only from the database, so the run in between must not
  // have wiped its trace there.
  expect(refusals).toHaveLength(1)
  expect((await issues())[0]).toMatchObject({
    text: 'Changed meanwhile',
    properties: { assignee: old.properties.assignee },
  })
})

test('an edit that is made while a run reads comments is not undone by what the run has found', async () => {
  jira.add('MOON-1', { assignee: 'ann' })
  const { run, integration, issues, edit, vaultId } = await connect()
  await run()
  const [old] = (await issues()) as [JiraIssueRecord]
  const record = { ...old, properties: { ...old.properties, assignee: null } }
  jira.comment('MOON-1', 'Done?')
  patience = 1000
  jira.fault = ({ method, path }) => (method === 'PUT' || path.endsWith('/comment') ? 'late' : null)
  const running = run()
  // Once comments are asked for, the run has already read the issue with its old assignee. The
  // edit is made in this gap, and the run must not write the old value over it when it finishes.
  await eventually(() => expect(jira.requests.some(({ path }) => path.endsWith('/comment'))).toBe(true))
  await window.save(vaultId, 'integrationsData', { id: old.id, properties: record.properties })
  await Promise.all([running, edit({ integration, record, old, mods: { properties: { assignee: null } } })])
  patience = 30_000
  expect((await issues())[0]?.properties.assignee).toBeNull()
})

test('when there were too many requests, all wait for as long as Jira asks for', async () => {
  jira.add('MOON-1')
  const { run, keys } = await connect(['MOON'])
  const times: number[] = []
  jira.retryAfter = 4
  // push returns the new length, so only the first request gets the 429, while the times of all
  // are noted.
  jira.fault = () => (times.push(Date.now()) === 1 ? 429 : null)
  await run()
  expect(await keys()).toEqual(['MOON-1'])
  const after = times.map(time => time - times[0]!)
  // Requests within the first 900 ms may have been under way already, and 100 ms are allowed for
  // inexact timers. One at 2000 ms would fail the test, one at 4050 ms would not.
  expect(after.filter(time => time > 900 && time < 3900)).toEqual([])
})

test('an edit that is not allowed is taken back, and the rest of Jira goes on', async () => {
  jira.add('MOON-1', { assignee: 'ann' })
  const { run, integration, refusals, issues, edit, account } = await connect()
  await run()
  const [old] = (await issues()) as [JiraIssueRecord]
  const record = { ...old, properties: { ...old.properties, assignee: null } }
  jira.fault = ({ method }) => (method === 'PUT' ? 403 : null)
  await edit({ integration, record, old, mods: { properties: { assignee: null } } })
  expect(refusals).toHaveLength(1)
  expect((await issues())[0]?.properties.assignee).toBe(old.properties.assignee)
  // A 403 on one edit must not count as a lost sign-in, which would stop the whole account.
  expect(await account()).toMatchObject({ authStatus: 'authorized' })
})

test('an account that was connected again on another device goes on here', async () => {
  const { run, runner, vaultId, integration, account } = await connect()
  jira.accessToken = 'new-token'
  await run()
  const refused = await account()
  expect([refused.authStatus, runner.shouldRun(refused)]).toEqual(['unauthorized', false])

  const credentials = { ...integration.data!.credentials, accessToken: 'new-token' }
  // Saves new credentials but no authStatus, so shouldRun has to tell from the changed token that
  // the account may be tried again.
  await window.save(vaultId, 'integrations', { id: 'jira', data: { credentials } })
  const renewed = await account()
  expect(runner.shouldRun(renewed)).toBe(true)
  // Executes the stored record, because run would pass the old token once more.
  await runner.execute(renewed)
  expect(await account()).toMatchObject({ authStatus: 'authorized', failure: null })
})
