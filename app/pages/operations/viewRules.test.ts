import { expect, test } from 'vitest'
import type { RuleOperation, ViewDefinition } from '@/shared/records'
import { definitionToFilter, parseRule, withFoldersOfProjects, type FilteredPage } from './viewRules'

test.each<[string, RuleOperation, unknown, FilteredPage, boolean]>([
  ['labels', 'overlap', ['#a', '#b'], { labels: ['#b'] }, true],
  ['labels', 'overlap', ['#a'], {}, false],
  ['labels', 'nooverlap', ['#a', '#b'], {}, true],
  ['project', 'overlap', ['folder'], { projectId: 'folder' }, true],
  ['archived', 'isNotSet', null, {}, false],
  ['dailyDoc', 'isNotSet', null, { dailyDoc: null }, true],
  ['tasks', 'isSet', null, { tasks: [] }, false],
  ['order', 'gt', 3, {}, false],
  ['title', 'lenlt', 5, { title: 'Plan' }, true],
  ['title', 'sounds like' as RuleOperation, 'x', {}, true],
])('%s %s %j', (property, operation, value, page, matches) => {
  expect(parseRule({ property, operation, value })(page)).toBe(matches)
})

test('groups combine their rules', () => {
  const rule = (title: string) => ({ property: 'title', operation: 'eq' as const, value: title })
  const matches = (definition: ViewDefinition) =>
    definitionToFilter(definition).every(filter => filter({ title: 'Plan' }))

  expect(matches([{ combine: 'or', definition: [rule('Plan'), rule('Notes')] }])).toBe(true)
  expect(matches([{ combine: 'and', definition: [rule('Plan'), rule('Notes')] }])).toBe(false)
  expect(matches([{ combine: 'or' }])).toBe(false)
  expect(matches([{ combine: 'and' }])).toBe(true)
  const both = { combine: 'and' as const, definition: [rule('Plan'), rule('Notes')] }
  expect(matches([{ combine: 'or', definition: [both] }])).toBe(false)
  expect(matches([])).toBe(true)
})

test('a page in a folder of a project passes the filter by that project', () => {
  const rules = [
    {
      combine: 'and' as const,
      definition: [{ property: 'project', operation: 'overlap' as const, value: ['project'] }],
    },
  ]
  const definition = withFoldersOfProjects(rules, id => (id === 'project' ? [{ id: 'folder' }] : []))
  const passes = (projectId: string) => definitionToFilter(definition).every(filter => filter({ projectId }))
  expect(['project', 'folder', 'another'].filter(passes)).toEqual(['project', 'folder'])
})
