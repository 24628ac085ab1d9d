import type { QueryOptions, SearchField } from '@/shared/bus/requests/search'
import { SearchIndex, sharedVaults } from '@/shared/constants'
import { foldLetters } from '../indexes/foldLetters'
import type { IndexEntry, IndexSearchOptions } from '../indexes/RecordIndex'
import type { PreparedQuery, QueryLabel } from './prepareQuery'

type Predicate = (entry: IndexEntry) => boolean

const defaultFields: SearchField[] = ['title', 'date', 'labels']
const baseBoosts = { title: 2, content: 1, date: 1.5, labels: 1.5 }
const dayBoosts = { title: 1.2, date: 2, updatedAt: 1.5 }
/** Whatever else mentions the day, its own page is what was asked for. */
const PAGE_OF_THE_DAY_BOOST = 100
const cloudSettings = ['github', 'jira', 'assistant']

/** `boosts` are the factors of pages that were opened lately, by document number. */
export function prepareQueryOptions(
  prepared: PreparedQuery,
  options: QueryOptions,
  boosts: Map<number, number>,
): IndexSearchOptions {
  const predicates = predicatesOf(prepared, options)
  return {
    fields: options.fields ?? defaultFields,
    boost: options.boost ?? (prepared.dateOnly ? dayBoosts : baseBoosts),
    combineWith: options.combineWith ?? (prepared.dateOnly ? 'OR' : 'AND'),
    fuzzy: options.fuzzy ?? 0,
    limit: options.limit || Infinity,
    filter: entry => predicates.every(admits => admits(entry)),
    dynamicBoost: entry =>
      isPageOfTheDay(entry, prepared, options) ? PAGE_OF_THE_DAY_BOOST : (boosts.get(entry.number) ?? 1),
  }
}

export function isPageOfTheDay(entry: IndexEntry, prepared: PreparedQuery, { activeVault }: QueryOptions): boolean {
  return (
    prepared.dateOnly === true &&
    entry.date === prepared.date &&
    entry.searchIndexType === SearchIndex.DOCUMENT &&
    entry.vaultId === activeVault.id
  )
}

function predicatesOf({ labels }: PreparedQuery, options: QueryOptions): Predicate[] {
  const { activeVault, excludeTypes, excludeInactive, thisVaultOnly, entity } = options
  const predicates: Predicate[] = []
  if (excludeTypes) predicates.push(({ searchIndexType }) => !excludeTypes.includes(searchIndexType))
  if (excludeInactive) predicates.push(({ inactive }) => !inactive)
  if (labels.length > 0) predicates.push(prepareLabelFilter(labels))
  if (entity) {
    const types = [entity].flat()
    predicates.push(({ entityType }) => types.includes(entityType))
  }
  if (thisVaultOnly) predicates.push(({ vaultId }) => vaultId === activeVault.id || sharedVaults.includes(vaultId))
  if (activeVault.type === 'local') {
    predicates.push(
      ({ searchIndexType, id }) => searchIndexType !== SearchIndex.SETTINGS || !cloudSettings.includes(id),
    )
  }
  return predicates
}

function prepareLabelFilter(wanted: QueryLabel[]): Predicate {
  return ({ labels = [], title }) => {
    // "#12" is how people name an issue, and a page about one.
    const names = [...labels, ...title.split(' ').filter(word => word.startsWith('#'))].map(foldLetters)
    return wanted.every(({ label, partial }) => {
      const asked = foldLetters(label)
      return names.some(name => (partial ? name.startsWith(asked) : name === asked))
    })
  }
}
