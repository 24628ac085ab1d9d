import type { QueryOptions, SearchField } from '@/shared/bus/requests/search'
import { SearchIndex, sharedVaults } from '@/shared/constants'
import { labelPatterns } from '@/shared/labels'
import { foldLetters } from '@/shared/names/foldLetters'
import { NameFit } from '@/shared/names/nameFit'
import type { FolderPaths } from '../fields/FolderPaths'
import type { IndexEntry, IndexSearchOptions } from '../indexes/RecordIndex'
import type { PreparedQuery, QueryLabel } from './prepareQuery'
import { rankByName } from './rankByName'

type Predicate = (entry: IndexEntry) => boolean | undefined

const defaultFields: SearchField[] = ['title', 'date', 'labels']
const baseBoosts = { title: 2, content: 1, date: 1.5, labels: 1.5 }
const dayBoosts = { title: 1.2, date: 2, updatedAt: 1.5 }
/** The page of a day comes before everything else that mentions the day. */
const PAGE_OF_THE_DAY_BOOST = 100
const ARCHIVED_BOOST = 0.5
const cloudSettings = ['github', 'jira', 'assistant']

/** `boosts` are the factors of pages that were opened lately, by document number. */
export function prepareQueryOptions(
  prepared: PreparedQuery,
  options: QueryOptions,
  boosts: Map<number, number>,
  folders: FolderPaths,
): IndexSearchOptions {
  const rank = rankByName(prepared.typed, folders)
  const predicates = predicatesOf(prepared, options)
  return {
    fields: options.fields ?? defaultFields,
    boost: options.boost ?? (prepared.dateOnly ? dayBoosts : baseBoosts),
    combineWith: options.combineWith ?? (prepared.dateOnly ? 'OR' : 'AND'),
    fuzzy: options.fuzzy ?? 0,
    limit: options.limit || Infinity,
    filter: entry => predicates.every(admits => admits(entry)),
    countsAll: options.countsAll,
    dynamicBoost: entry => {
      if (isPageOfTheDay(entry, prepared, options)) return PAGE_OF_THE_DAY_BOOST
      return entry.inactive ? ARCHIVED_BOOST : (boosts.get(entry.number) ?? 1)
    },
    rank: entry => (isPageOfTheDay(entry, prepared, options) ? NameFit.SAME : rank(entry)),
    findFolders: word => folders.findByWord(word),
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
  const { activeVault, excludeTypes, excludeInactive, includeArchived, thisVaultOnly, entity } = options
  const predicates: Predicate[] = []
  if (excludeTypes) predicates.push(({ searchIndexType }) => !excludeTypes.includes(searchIndexType))
  if (excludeInactive) {
    predicates.push(({ inactive, searchIndexType }) => !inactive || (includeArchived && isPage(searchIndexType)))
  }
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

function isPage(kind: SearchIndex): boolean {
  return kind === SearchIndex.DOCUMENT || kind === SearchIndex.TEMPLATE
}

function prepareLabelFilter(wanted: QueryLabel[]): Predicate {
  return ({ labels = [], title }) => {
    // "#12" can also be an issue's number in its title.
    const inTitle = Array.from(title.matchAll(labelPatterns.labelInText), match => match[1]!)
    const names = [...labels, ...inTitle].map(foldLetters)
    return wanted.every(({ label, partial }) => {
      const asked = foldLetters(label)
      return names.some(name => (partial ? name.startsWith(asked) : name === asked))
    })
  }
}
