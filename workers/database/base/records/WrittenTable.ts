import type { BaseIndexedDB } from '../BaseIndexedDB'

type Settings =
  | 'context'
  | 'tableName'
  | 'followingTables'
  | 'clientId'
  | 'entity'
  | 'contentKey'
  | 'shouldStoreLocally'
  | 'placing'
  | 'isKnownByPath'
type Parts = 'files' | 'indexes' | 'parser' | 'encryption'
type Reading = 'database' | 'table' | 'vault' | 'paths' | 'open' | 'listByFilepath'
type Hooks =
  | 'settleChange'
  | 'mergeFields'
  | 'followSave'
  | 'prepareSave'
  | 'sealForDevice'
  | 'shouldWrite'
  | 'shouldUpdateOnDevice'
  | 'shouldCreateFilepath'
  | 'makePathBase'
  | 'numberWithoutFile'
  | 'createFilePath'

/** What writing records needs of their repository. It never calls the repository's own ways of writing. */
export type WrittenTable<Row extends { id: string }> = Pick<BaseIndexedDB<Row>, Settings | Parts | Reading | Hooks>
