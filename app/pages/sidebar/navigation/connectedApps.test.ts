import { expect, test } from 'vitest'
import type { Integration } from '@/shared/records'
import { connectedApps } from './connectedApps'

const integration = (type: Integration['type'], data?: Integration['data']): Integration => ({
  id: type,
  vaultId: 'home',
  type,
  data,
})

test('each connected issue tracker has one entry, and Jira only with a project that is in use', () => {
  const github = [integration('github'), integration('github')]
  const jira = (syncEnabled: boolean) => integration('jira', { projects: [{ syncEnabled: false }, { syncEnabled }] })
  const namesOf = (...list: Integration[]) => connectedApps(list).map(({ name }) => name)

  expect(namesOf(integration('linear'), jira(true), ...github, integration('ics_calendar'))).toEqual([
    'Github',
    'Jira',
    'Linear',
  ])
  expect(namesOf(jira(false))).toEqual([])
})
