import { debounce } from 'lodash-es'
import { ChangeType, type ChangeRecord } from '@/shared/records'
import { KeyedQueue } from '@/shared/timing'
import type { Database } from '../../layer/Database'
import { reportUnlessClosed } from '../../layer/errors'
import type { BaseIndexedDB } from '../BaseIndexedDB'
import { pathOf } from '../Fields'
import { StoreBatch } from './StoreBatch'

/** Milliseconds after which the window's store has surely taken in what it was sent. */
const DELIVERY_TIME = 1000

type Settings = 'context' | 'tableName' | 'clientId' | 'entity' | 'batchSize' | 'searchableEntities'
type Reading = 'database' | 'vault' | 'isShown' | 'decryptChanges'
type Hooks = 'subprocessLocalChanges' | 'subprocessRemoteChanges' | 'syncToStore'
type FollowedTable<Row extends { id: string }> = Pick<BaseIndexedDB<Row>, Settings | Reading | Hooks | 'indexes'>

/** What follows every commit, whoever made it: indexes, hooks and the window's store learn of the changes. */
export class ChangeFeed<Row extends { id: string }> {
  private readonly queue = new KeyedQueue()
  private readonly followed = new WeakSet<Database>()
  private storeBatch: StoreBatch | null = null
  private readonly news = new Set<string>()
  private readonly forgetNews = debounce(() => this.news.clear(), DELIVERY_TIME)

  constructor(private readonly repository: FollowedTable<Row>) {}

  follow(vaultId: string): void {
    const database = this.repository.database(vaultId)
    if (this.followed.has(database)) return
    this.followed.add(database)
    database.on('changes', changes => {
      const { tableName } = this.repository
      const own = changes.filter(change => change.table === tableName && !touchesOnlyTime(change))
      if (own.length > 0) this.handleInTurn(vaultId, own as ChangeRecord<Row>[])
    })
  }

  /**
   * The record was just sent to the store, or is about to be. A change right after it must be sent too, in this order.
   */
  isNewsToStore(id: string): boolean {
    return this.news.has(id)
  }

  syncToStore(change: ChangeRecord<Row>): void {
    this.news.add(change.key)
    this.forgetNews()
    if (change.type === ChangeType.DELETE) this.waitingForStore.delete(change.key)
    else if (change.obj) this.waitingForStore.update(change.obj)
  }

  /** Sends only the path: the window may have changed the other fields since. */
  syncPathToStore({ key, obj }: ChangeRecord<Row>): void {
    this.waitingForStore.update({ id: key, filepath: pathOf(obj) })
  }

  private get waitingForStore(): StoreBatch {
    const { context, entity, batchSize } = this.repository
    return (this.storeBatch ??= new StoreBatch(context, entity, batchSize))
  }

  /** One list of changes after the other, so that an older text never arrives after a newer one. */
  private handleInTurn(vaultId: string, changes: ChangeRecord<Row>[]): void {
    const { repository } = this
    this.queue
      .run([vaultId], async () => {
        const opened = await repository.decryptChanges(vaultId, changes)
        this.start("The assistant's index", () => repository.indexes.indexInVector(vaultId, opened))
        for (const change of opened) this.handle(vaultId, change)
      })
      .catch(reportUnlessClosed(`Changes of ${repository.tableName} in vault ${vaultId} could not be followed`))
  }

  /** The steps run independently: one that fails stops neither the others nor the next change. */
  private handle(vaultId: string, change: ChangeRecord<Row>): void {
    const { repository } = this
    const { searchableEntities: kinds, clientId } = repository
    const { source, key } = change
    const vault = repository.vault(vaultId)
    const isOwn = source === clientId
    const isLocal = isOwn || source === 'device'
    const start = (step: string, work: () => unknown) => this.start(`${step} of ${key}`, work)

    if (kinds.length === 0 || kinds.includes(key.split('/')[0]!)) {
      start('The search index', () => repository.indexes.indexEntity(vaultId, change))
    }
    if (vault?.filepath) start("The converters' index", () => repository.indexes.indexEntityConversion(vaultId, change))

    if (isLocal) start('What follows', () => repository.subprocessLocalChanges(vaultId, change))
    else if (source) start('What follows', () => repository.subprocessRemoteChanges(vaultId, change))

    if (repository.isShown(vaultId)) start('The store', () => repository.syncToStore(vaultId, change))
  }

  private start(step: string, work: () => unknown): void {
    Promise.resolve()
      .then(work)
      .catch(reportUnlessClosed(`${step} (${this.repository.tableName}) was not updated`))
  }
}

function touchesOnlyTime({ mods }: ChangeRecord): boolean {
  const fields = Object.keys(mods ?? {})
  return fields.length === 1 && fields[0] === 'updatedAt'
}
