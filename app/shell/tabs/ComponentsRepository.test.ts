import { expect, test } from 'vitest'
import type { AppServices } from '@/services'
import { ComponentsRepository } from './ComponentsRepository'

test('what a type does not bring comes from pages, except the content of its tab', () => {
  const repository = new ComponentsRepository()
  const [pageTitle, issueTitle, pageTab] = [{ name: 'page' }, { name: 'issue' }, { name: 'tab' }]
  repository.add('document', { title: () => pageTitle, tab: () => pageTab, newTabConfig: (_, id) => ({ id }) })
  repository.add('jira_BIssue', { title: () => issueTitle, editorPlaceholder: () => null })
  repository.initialize({} as AppServices)

  expect([repository.getTitle('jira_BIssue', 't'), repository.getTitle('unknown', 't')]).toEqual([
    issueTitle,
    pageTitle,
  ])
  expect([repository.newTabConfig('unknown', 't'), repository.newTabConfig('jira_BIssue', 't')]).toEqual([
    { id: 't' },
    undefined,
  ])
  expect([repository.getControls('unknown', 't'), repository.getTab('unknown', 't')]).toEqual([null, undefined])
})
