import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Vault, ViewDefinition } from '@/shared/records'
import { TestWindow } from '../testing/TestWindow'
import { bumpJiraIntegrationsUpdatedAt } from './bumpJiraIntegrations'
import { migrationRegistry } from './migrationRegistry'

let window: TestWindow
let vault: Vault

beforeEach(async () => {
  window = await TestWindow.open()
  vault = await window.createVault()
  await (
    await window.controller.vaults.require(vault.id)
  ).started
})
afterEach(() => window.kill())

test('steps run one after another by their versions, and one that fails is not run again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const run: string[] = []
  Object.assign(migrationRegistry, {
    7.1: { local: () => Promise.resolve(run.push('first')) },
    7.2: { local: () => Promise.reject(new Error('Broken')), remote: () => Promise.resolve(run.push('remote')) },
    7.3: { local: () => Promise.resolve(run.push('last')) },
  })
  const { Migrations, vaultDatabases } = window.controller
  const rows = [7.3, 7.2, 7.1, 9].map(version => ({ id: String(version), version, type: 'local', state: 'pending' }))
  await vaultDatabases.require(vault.id).write(['_migrations'], {}, async transaction => {
    await transaction.table<object>('_migrations').putMany([...rows, { ...rows[1], id: 'remote', type: 'remote' }])
  })

  await Promise.all([Migrations.migrateLocal(vault.id), Migrations.migrateRemote(vault.id)])
  expect(run).toEqual(['first', 'last', 'remote'])
  const states = (await Migrations.list(vault.id)).filter(({ id }) => id !== 'remote' && Number(id) > 7)
  expect(states).toMatchObject([{ state: 'done' }, { state: 'failed', errorMessage: 'Broken' }, { state: 'done' }, {}])
  await Migrations.migrateLocal(vault.id)
  expect(run).toHaveLength(3)
  for (const version of ['7.1', '7.2', '7.3']) delete migrationRegistry[version]
})

test('views of older versions leave out what views leave out today, and the archive shows it', async () => {
  const old: ViewDefinition = [
    { property: 'template', operation: 'isNotSet' },
    {
      combine: 'and',
      definition: [
        { property: 'archived', operation: 'isundefined' },
        { combine: 'or', definition: [{ property: 'dailyDoc', operation: 'eq', value: null }] },
        { property: 'title', operation: 'eq', value: 'archived' },
      ],
    },
  ]
  for (const type of ['archive', 'custom']) {
    await window.save(vault.id, 'views', { id: type, type, name: type, definition: old })
  }
  for (const version of ['6.3', '6.4']) await migrationRegistry[version]!.local!(vault.id, window.controller.context)

  const definition = (archived: string) => [
    old[0],
    {
      combine: 'and',
      definition: [
        { property: 'archived', operation: archived, value: true },
        { combine: 'or', definition: [{ property: 'dailyDoc', operation: 'isNotSet', value: null }] },
        { property: 'title', operation: 'eq', value: 'archived' },
      ],
    },
  ]
  expect(await window.list(vault.id, 'views')).toMatchObject([
    { id: 'archive', name: 'archive', definition: definition('eq') },
    { id: 'custom', definition: definition('neq') },
  ])
})

test('Jira integrations can be dated ahead, and no version does it by itself', async () => {
  for (const type of ['jira', 'github']) await window.save(vault.id, 'integrations', { id: type, type })
  await bumpJiraIntegrationsUpdatedAt(vault.id, window.controller.context)
  const thisYear = new Date().getFullYear()
  const integrations = await window.list(vault.id, 'integrations')
  const inYears = integrations.map(({ updatedAt }) => new Date(updatedAt as string).getFullYear() - thisYear)
  expect(inYears).toEqual([0, 1])
  const steps = Object.values(migrationRegistry).flatMap(({ local, remote }) => [local, remote])
  expect(steps).not.toContain(bumpJiraIntegrationsUpdatedAt)
})
