import { uniq } from 'lodash-es'
import type { RuleOperation, ViewDefinition, ViewRule } from '@/shared/records'
import type { AppServices } from '@/services'

export interface FilterItem {
  id: string | boolean
  label: string
}

/** One property by which a person can filter a list of pages. */
export interface FilterProperty {
  name: string
  placeholderSuffix: string
  property: string
  allowedOperations: RuleOperation[]
  defaultOperation: RuleOperation
  items?: FilterItem[]
}

export interface FilterControl {
  name: string
  searchPlaceholder: string
  placeholder: string
  items: FilterItem[] | undefined
  multiselect: boolean
  selectedItems: unknown
}

const words: Record<RuleOperation, string> = {
  eq: 'is',
  neq: 'is not',
  gt: 'is after',
  gte: 'is on or after',
  lt: 'is before',
  lte: 'is on or before',
  in: 'is',
  notin: 'is not',
  isSet: 'is set',
  has: 'has',
  isNotSet: 'is not set',
  overlap: 'is any of',
  nooverlap: 'is none of',
  lengt: 'has more than',
  lenlt: 'has fewer than',
  leneq: 'has exactly',
  isundefined: 'is missing',
  isnull: 'is empty',
}

export function readableOperation(operation: RuleOperation): string {
  return words[operation]
}

export function filterProperty(entities: AppServices['entities'], property: string): FilterProperty | undefined {
  const yesOrNo = (name: string, yes: string, no: string, operations: [RuleOperation, RuleOperation]) => ({
    name,
    placeholderSuffix: name.toLowerCase(),
    property,
    allowedOperations: operations,
    defaultOperation: operations[0],
    items: [
      { id: true, label: yes },
      { id: false, label: no },
    ],
  })
  const anyOf = (name: string, items: FilterItem[]): FilterProperty => ({
    name,
    placeholderSuffix: name.toLowerCase(),
    property,
    allowedOperations: ['overlap', 'nooverlap'],
    defaultOperation: 'overlap',
    items,
  })

  switch (property) {
    case 'tasks':
      return {
        name: 'Tasks',
        placeholderSuffix: 'tasks',
        property,
        allowedOperations: ['isSet', 'isNotSet'],
        defaultOperation: 'isSet',
      }
    case 'pageStatus':
      return {
        name: 'Status',
        placeholderSuffix: 'status',
        property,
        allowedOperations: ['isSet', 'isNotSet'],
        defaultOperation: 'isSet',
      }
    case 'archived':
      return yesOrNo('Archived', 'Archived', 'Not archived', ['eq', 'neq'])
    case 'dailyDoc':
      return yesOrNo('My Day', 'My Day', 'Not My Day', ['in', 'notin'])
    case 'template':
      return yesOrNo('Template', 'Template', 'Not Template', ['eq', 'neq'])
    case 'projectId':
      return anyOf('Folder', folderItems(entities, 'New Folder'))
    case 'project':
      return anyOf('Project', named(entities.project.getProjects(), 'New Project'))
    case 'labels':
      return anyOf('Labels', named(entities.label.list().map(label => ({ id: label, name: label }))))
  }
  return undefined
}

/** What can be chosen for each property; nameless folders stay nameless here. */
export function selectOptions(entities: AppServices['entities']): Record<string, FilterItem[]> {
  return {
    labels: named(entities.label.list().map(label => ({ id: label, name: label }))),
    projectId: folderItems(entities),
    project: named(entities.project.getProjects()),
  }
}

export function selectedItems(rules: readonly ViewRule[], property: string): unknown {
  return rules.find(rule => rule.property === property)?.value
}

/** The rules with the property's rule replaced; an empty choice drops it. */
export function replaceRule(rules: readonly ViewRule[], rule: ViewRule): ViewRule[] {
  const position = rules.findIndex(({ property }) => property === rule.property)
  const isEmpty = rule.value === null || rule.value === undefined || (Array.isArray(rule.value) && !rule.value.length)
  if (isEmpty) return rules.filter(({ property }) => property !== rule.property)
  return position < 0 ? [...rules, rule] : rules.with(position, rule)
}

export function withLabelRenamed(definition: ViewDefinition, label: string, newLabel: string): ViewDefinition {
  return definition.map(entry => {
    if ('combine' in entry) {
      return { ...entry, definition: withLabelRenamed(entry.definition ?? [], label, newLabel) }
    }
    if (entry.property !== 'labels' || !Array.isArray(entry.value)) return entry
    return { ...entry, value: uniq(entry.value.map((known: unknown) => (known === label ? newLabel : known))) }
  })
}

function named(entries: readonly { id: string; name: string }[], nameless = ''): FilterItem[] {
  return entries.map(({ id, name }) => ({ id, label: name || nameless }))
}

/** Folders of one name are told apart by where they lie. */
function folderItems({ folder }: AppServices['entities'], nameless = ''): FilterItem[] {
  const folders = folder.getFolders()
  const counts = new Map<string, number>()
  for (const { name } of folders) counts.set(name, (counts.get(name) ?? 0) + 1)

  return folders.map(({ id, name }) => {
    const path = name && counts.get(name)! > 1 ? folder.getBreadcrumbs(id) : ''
    return { id, label: path ? `${path}/${name}` : name || nameless }
  })
}
