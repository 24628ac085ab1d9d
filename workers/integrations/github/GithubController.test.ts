import { expect, onTestFinished, test } from 'vitest'
import { TestWindow } from '../../database/testing/TestWindow'
import type { IntegrationContext } from '../IntegrationContext'
import type { GithubClient } from './GithubClient'
import { GithubController } from './GithubController'
import { GithubItems } from './GithubItems'

test('what is looked at in a renamed repository stays one item, under the name by which that was chosen', async () => {
  const window = await TestWindow.open()
  onTestFinished(() => window.kill())
  const { id: vaultId } = await window.createVault()
  const account = { id: 'account', type: 'github', vaultId, data: { repositories: ['github_Repository/acme/old'] } }
  await window.save(vaultId, 'integrations', account)
  const ids = ['github_Issue/acme/old/issues/1', 'github_PullRequest/acme/old/pulls/2']
  for (const id of ids)
    await window.save(vaultId, 'integrationsData', { id, type: id.split('/')[0], integrationId: 'account' })

  const created_at = '2024-01-01T00:00:00Z'
  const repository_url = 'https://api.github.com/repos/acme/new'
  const repo = { full_name: 'acme/new', owner: null }
  const sent = (number: number) => ({
    node_id: `I_${number}`,
    number,
    created_at,
    title: 'Now',
    labels: [],
    repository_url,
    base: { repo },
    head: {},
  })
  const client = { request: (url: string) => Promise.resolve({ data: sent(Number(url.at(-1))) }) }
  const context = { invoke: (_: string, operation: string, payload: unknown) => window.ask(operation, payload) }
  const items = new GithubItems(context as unknown as IntegrationContext, account)
  const controller = new GithubController(client as unknown as GithubClient, items, vaultId)

  const answers = [await controller.fetchIssue('acme/old', '1'), await controller.fetchPullRequest('acme/old', '2')]
  expect(answers.map(({ id }) => id)).toEqual(ids)
  expect(await window.list(vaultId, 'integrationsData')).toMatchObject(ids.map(id => ({ id, title: 'Now' })))
  // The item has moved. Its new address leads to the same record.
  await window.save(vaultId, 'integrationsData', { id: ids[0]!, number: 1, created_at })
  expect((await controller.fetchIssue('acme/new', '1')).id).toBe(ids[0])
  // In another repository, an issue can have the same number and the same second.
  const twin = {
    type: 'github_Issue',
    integrationId: 'account',
    number: 4,
    created_at,
    remoteId: 'I_twin',
    title: 'Now',
  }
  await window.save(vaultId, 'integrationsData', { ...twin, id: 'github_Issue/acme/twin/issues/4' })
  expect((await controller.fetchIssue('acme/new', '4')).id).toBe('github_Issue/acme/new/issues/4')
  // An item that is not stored yet gets the id that GitHub's answer gives it.
  expect((await controller.fetchIssue('acme/old', '3')).id).toBe('github_Issue/acme/new/issues/3')
})
