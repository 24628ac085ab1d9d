import type { Document, PostprocessingMap, ViewDefinition, ViewRule } from '@/shared/records'

/** A page with what its content holds, so that lists can be filtered by labels and tasks. */
export type FilteredPage = Partial<Document> & Partial<PostprocessingMap>
/** What the page's content holds can be given beside the page, where joining the two for each page takes too long. */
export type PageFilter = (page: FilteredPage, content?: Partial<PostprocessingMap>) => boolean

type Test = (field: unknown, value: unknown) => boolean

const tests: Record<string, Test | undefined> = {
  eq: (field, value) => field === value,
  neq: (field, value) => field !== value,
  gt: (field, value) => isPresent(field) && field > (value as typeof field),
  gte: (field, value) => isPresent(field) && field >= (value as typeof field),
  lt: (field, value) => isPresent(field) && field < (value as typeof field),
  lte: (field, value) => isPresent(field) && field <= (value as typeof field),
  in: (field, value) => toList(value).includes(field),
  notin: (field, value) => !toList(value).includes(field),
  isSet,
  has: isSet,
  isNotSet: field => !isPresent(field),
  overlap: (field, value) => isPresent(field) && toList(value).some(item => toList(field).includes(item)),
  nooverlap: (field, value) => !toList(value).some(item => toList(field).includes(item)),
  lengt: (field, value) => lengthOf(field) > Number(value),
  lenlt: (field, value) => lengthOf(field) < Number(value),
  leneq: (field, value) => lengthOf(field) === Number(value),
  isundefined: field => field === undefined,
  isnull: field => field === null,
}

/** An operation of a later version of the application lets every page through. */
export function parseRule({ property, operation, value }: ViewRule): PageFilter {
  const fieldName = (property === 'project' ? 'projectId' : property) as keyof FilteredPage
  if (property === 'archived' && operation === 'isNotSet') return page => page.archived === false
  const test = Object.hasOwn(tests, operation) ? tests[operation] : undefined
  if (!test) return () => true
  return (page, content) => test(content?.[fieldName as keyof PostprocessingMap] ?? page[fieldName], value)
}

const contentFields = ['labels', 'tasks', 'links', 'events', 'images', 'jiraIssues', 'linearIssues', 'githubLinks']

/** Whether a page's record alone is not enough to decide. */
export function asksForContent(definition: ViewDefinition | null | undefined): boolean {
  return (definition ?? []).some(entry =>
    'combine' in entry ? asksForContent(entry.definition) : contentFields.includes(entry.property),
  )
}

/** Filters that all have to let a page through. */
export function definitionToFilter(definition: ViewDefinition | null | undefined): PageFilter[] {
  return (definition ?? []).flatMap(entry => {
    if (!('combine' in entry)) return parseRule(entry)
    // Put into one flat list, since thousands of pages go through it.
    if (entry.combine === 'and') return definitionToFilter(entry.definition)
    const options = entry.combine === 'or' ? (entry.definition ?? []) : []
    const alternatives = options.map(option => definitionToFilter([option]))
    return (page, content) => alternatives.some(filters => filters.every(filter => filter(page, content)))
  })
}

/** To a project belongs also what lies in its folders. */
export function withFoldersOfProjects(
  definition: ViewDefinition,
  foldersIn: (projectId: string) => readonly { id: string }[],
): ViewDefinition {
  return definition.map(entry => {
    if ('combine' in entry) {
      return { ...entry, definition: withFoldersOfProjects(entry.definition ?? [], foldersIn) }
    }
    if (entry.property !== 'project' || !Array.isArray(entry.value)) return entry
    const projectIds = entry.value as string[]
    return { ...entry, value: projectIds.flatMap(id => [id, ...foldersIn(id).map(folder => folder.id)]) }
  })
}

function isPresent(field: unknown): field is NonNullable<unknown> {
  return field !== undefined && field !== null
}

function isSet(field: unknown): boolean {
  if (!field) return false
  if (field instanceof Date || typeof field !== 'object') return true
  return Object.keys(field).length > 0
}

function toList(value: unknown): unknown[] {
  if (!isPresent(value)) return []
  return Array.isArray(value) ? value : [value]
}

/** What has no length gives NaN, which is equal to no number. */
function lengthOf(field: unknown): number {
  return typeof field === 'string' || Array.isArray(field) ? field.length : NaN
}
