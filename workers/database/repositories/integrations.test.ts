import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Vault } from '@/shared/records'
import { TestWindow } from '../testing/TestWindow'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
})
afterEach(() => window.kill())

type Row = { id: string; [field: string]: unknown }
const save = (integration: Row, meta = {}) => window.save(vault.id, 'integrations', integration, meta)
const list = async (table: string) => (await window.list(vault.id, table)).map(({ id }) => id)
const saveItems = (table: string, entity: Row[]) =>
  window.ask('database create bulk', { table, payload: { vaultId: vault.id, entity } })
const asked = () =>
  window.sent.flatMap(({ to, payload }) => (to.startsWith('integrations ') ? [[to.slice(13), payload]] : []))

test('a save of one setting keeps the others, at every depth', async () => {
  await save({ id: 'a', type: 'github', status: 'sleep', data: { token: 'x', views: [1], account: { name: 'Ann' } } })
  await Promise.all([
    save({ id: 'a', data: { views: [2, 3] } }),
    save({ id: 'a', status: 'processing' }),
    save({ id: 'a', data: { account: { id: 1 }, token: null } }),
    save({ id: 'a', updateProgress: { one: { key: 'A-1' } } }),
    save({ id: 'a', updateProgress: { two: { key: 'B-1' } } }),
  ])
  expect(await window.list(vault.id, 'integrations')).toMatchObject([
    {
      status: 'processing',
      data: { token: null, views: [2, 3], account: { name: 'Ann', id: 1 } },
      updateProgress: { one: { key: 'A-1' }, two: { key: 'B-1' } },
    },
  ])
})

test('an integration goes with all that it has brought', async () => {
  await save({ id: 'feed', type: 'ics_calendar' })
  await saveItems('events', [
    { id: 'ics_calendar/1', integrationType: 'ics_calendar', integrationId: 'feed' },
    { id: 'own', calendarId: 'velnor' },
  ])
  await saveItems('integrationsData', [
    { id: 'item', integrationId: 'feed' },
    { id: 'other', integrationId: 'other' },
  ])
  await window.ask('database delete', { table: 'integrations', payload: { vaultId: vault.id, entity: { id: 'feed' } } })
  // A run that was still going on tells how it went.
  await save({ id: 'feed', status: 'error' })
  expect([await list('integrations'), await list('events'), await list('integrationsData')]).toEqual([
    [],
    ['own'],
    ['other'],
  ])
})

describe('what changes for an account', () => {
  const change = async (type: string, before: object, after: object) => {
    await save({ id: 'a', type, data: before })
    await window.quiet()
    window.sent.length = 0
    await save({ id: 'a', data: after })
    await window.quiet()
  }

  test.each([
    { before: [], after: ['a', 'b'], operations: ['github integration initialize'] },
    {
      before: ['a', 'b'],
      after: ['b', 'c'],
      operations: ['github integration initial load repository c', 'github integration remove repository a'],
    },
  ])('GitHub: $before to $after', async ({ before, after, operations }) => {
    await change('github', { repositories: before }, { repositories: after })
    const told = asked().map(([operation, payload]) => `${operation as string} ${(payload as Row).id ?? ''}`.trim())
    expect(told).toEqual(operations)
  })

  test('Jira: a project that is no longer chosen takes along its own items only', async () => {
    const [one, two] = ['jira_AProject/site/1', 'jira_AProject/site/2']
    const ids = [one, 'jira_BIssue/site/1/7', 'jira_APriority/site/1', 'jira_BIssue/site/2/8']
    await saveItems(
      'integrationsData',
      ids.map(id => ({ id, integrationId: 'a', ...(id === one && { syncEnabled: true }) })),
    )
    const projects = (first: boolean, second: boolean) => ({
      projects: [
        { id: one, syncEnabled: first },
        { id: two, syncEnabled: second },
      ],
    })
    await change('jira', projects(true, false), projects(false, true))
    expect(await list('integrationsData')).toEqual(['jira_APriority/site/1', one, 'jira_BIssue/site/2/8'].sort())
    const [project] = await window.controller.IntegrationsDataIndexedDB.listByIds(vault.id, [one])
    expect(project).toMatchObject({ syncEnabled: false })
    expect(asked()).toMatchObject([['jira integration initialize', { projects: [{ id: two }], initial: true }]])
  })

  test('Linear: issues that no view shows any more are dropped, new teams and views are loaded', async () => {
    const issue = (id: string, state: string) => ({ id: `linear_BIssue/org/t1/${id}`, integrationId: 'a', state })
    await saveItems('integrationsData', [
      ...['open', 'done', 'new'].map(state => issue(state, state)),
      issue('of a page', 'done'),
      { id: 'linear_AUser/org/t2/1', integrationId: 'a' },
      { id: 'linear_ALabel/org/t2', integrationId: 'a' },
    ])
    const clip = 'linear_BIssue/org/t1/of a page'
    await window.save(vault.id, 'documents', { id: 'page', title: 'Page', content: '', projectId: null, clip })
    const view = (id: string, ...value: string[]) => ({ id, filters: [{ property: 'state', operation: 'in', value }] })
    const teams = ['linear_ATeam/org/t1', 'linear_ATeam/org/t2', 'linear_ATeam/org/t3']
    const [ofOldTeam, ofNewTeam] = [teams[0], teams[2]].map(teamId => ({ ...view(`of ${teamId}`, 'open'), teamId }))
    await change(
      'linear',
      { teams: teams.slice(0, 2), views: [ofOldTeam, ofNewTeam, view('a', 'open'), view('b', 'done')] },
      { teams: [teams[0], teams[2]], views: [ofOldTeam, ofNewTeam, view('a', 'open', 'new'), view('c', 'open')] },
    )
    expect(await list('integrationsData')).toEqual([
      'linear_ALabel/org/t2',
      'linear_BIssue/org/t1/new',
      'linear_BIssue/org/t1/of a page',
      'linear_BIssue/org/t1/open',
    ])
    expect(asked()).toMatchObject([
      ['linear prepare team data', { teams: [teams[2]] }],
      ['linear load views issues', { views: [{ id: ofNewTeam!.id }, { id: 'a' }, { id: 'c' }] }],
    ])
  })
})

test('an integration that was connected elsewhere starts at once, one of this window does not', async () => {
  await save({ id: 'mine', type: 'github' })
  await save({ id: 'theirs', type: 'github' }, { clientId: 'another' })
  await vi.waitFor(() =>
    expect(asked()).toMatchObject([
      ['github integration initialize', { config: { id: 'theirs' } }],
      ['integrations manual run', { id: 'theirs' }],
    ]),
  )
  expect(window.sentTo('deviceService notification:updateIntegration')).toHaveLength(2)
})
