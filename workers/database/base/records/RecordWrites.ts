import { isTooLargeToDraw } from '@/shared/pageHtml/isTooLargeToDraw'
import type { ChangeSource, SaveOptions } from '@/shared/records'
import { isInsideFolder } from '@/shared/vaultFolder'
import { KeyedQueue } from '@/shared/timing'
import { UniqueValueTaken } from '../../layer/errors'
import { bodyOf, definedFields, fieldOf, idsOf, pathOf, type CommonFields, type Fields } from '../Fields'
import { OWED_WRITES, owedWriteId } from '../files/owedWrites'
import { completeSettings, type SaveSettings } from '../settings'
import { draftOf, sealedTextOf, wholeRecord, type Draft } from './Draft'
import { storeDrafts } from './storeDrafts'
import type { WrittenTable } from './WrittenTable'

export interface RewriteOptions {
  clientId?: ChangeSource
}

/** How often a save starts over when its file name was taken meanwhile, or the record was changed by another save. */
const ATTEMPTS = 5

/**
 * The one way in which records of a table are written. A save waits for earlier work on the same record, reads what is
 * stored, prepares a `Draft` with the new path, markdown and encryption, and stores it in one short transaction. That
 * looks again at the record: if it has changed since it was read, the save starts over.
 */
export class RecordWrites<Row extends { id: string }> {
  private readonly queue = new KeyedQueue()

  constructor(private readonly repository: WrittenTable<Row>) {}

  /** Runs work that reads and then writes records, after all earlier work on the same records. */
  inTurn<Result>(vaultId: string, ids: string[], work: () => Promise<Result>): Promise<Result> {
    const keys = ids.map(id => `${vaultId}/${id}`)
    return this.repository.files.inPlace(vaultId, () => this.queue.run(keys, work))
  }

  async save(vaultId: string, record: Fields<Row>, settings: SaveSettings): Promise<Row> {
    const fields: Fields<Row> & CommonFields = definedFields(record)
    if (!settings.keepStatus) delete fields.status
    if (bodyOf(fields, this.repository.contentKey)) delete fields.mdContent

    const saved: Row & CommonFields = (await this.saveFields(vaultId, [fields], settings))[0]!
    if (!settings.keepStatus) delete saved.status
    return saved
  }

  async saveMany(vaultId: string, records: Fields<Row>[], settings: SaveSettings): Promise<Row[]> {
    const given = records.map(definedFields)
    const fields = this.repository.isKnownByPath ? await this.takeIdsOfPaths(vaultId, given) : given
    return this.saveFields(vaultId, fields, { ...settings, updatedAt: false })
  }

  /**
   * Makes the markdown of the records again from what is stored, and writes their files. A file inside the vault keeps
   * its name, which a person may have chosen. Answers the records.
   */
  async rewrite(vaultId: string, ids: string[], { clientId }: RewriteOptions): Promise<Row[]> {
    const folder = this.repository.vault(vaultId)?.filepath ?? ''
    const { contentKey, context } = this.repository
    const { sep } = context.$config

    function redraft(draft: Draft<Row>): Draft<Row> {
      const [record, given] = [wholeRecord(draft), wholeRecord(draft)]
      delete given.filepath
      // A page that is too large to be shown is not edited here either, and converting it would take a minute.
      if (!isTooLargeToDraw(bodyOf(given, contentKey))) delete given.mdContent
      const filepath = pathOf(record)
      const keepsPath = filepath !== null && isInsideFolder(filepath, folder, sep)
      return {
        ...draft,
        stored: { ...record, filepath },
        given,
        fields: { ...draft.fields, filepath },
        keepsPath,
      }
    }

    const settings = completeSettings({ clientId, updatedAt: false })
    const draft = async (waiting: string[]) => (await this.draftStored(vaultId, waiting)).map(redraft)
    return [...(await this.storeInTurn(vaultId, ids, settings, draft)).values()]
  }

  /** Stores the records again, encrypted or not, as their vault now wants it. */
  async reseal(vaultId: string, ids: string[]): Promise<void> {
    const settings = completeSettings({ writeToDevice: false, postprocess: false, updatedAt: false })
    await this.storeInTurn(vaultId, ids, settings, async waiting =>
      (await this.draftStored(vaultId, waiting)).map(draft => ({ ...draft, fields: wholeRecord(draft) })),
    )
  }

  /** Deletes what is stored under the ids, and answers it; with `writeToDevice` their files go too. */
  async delete(vaultId: string, ids: string[], options: SaveOptions, source: ChangeSource): Promise<Row[]> {
    const { tableName, files } = this.repository
    const removesFiles = this.repository.shouldWrite(vaultId, options)
    const tables = removesFiles ? [tableName, OWED_WRITES] : [tableName]

    const deleted = await this.inTurn(vaultId, ids, () =>
      this.repository.database(vaultId).write(tables, { source }, async transaction => {
        const owed = await files.readOwed(transaction, removesFiles ? ids : [])
        const rows = await transaction.table<Row>(tableName).deleteMany(ids)
        if (removesFiles) for (const row of rows) await files.oweRemoval(transaction, vaultId, row, owed.get(row.id))
        return rows
      }),
    )
    if (removesFiles) files.start(vaultId, idsOf(deleted))
    return deleted
  }

  /**
   * Deletes records whose files another program has deleted. A record that was changed here in the meantime stays, and
   * its file is written again.
   */
  deleteLost(vaultId: string, lost: readonly { id: string; filepath: string; updatedAt: string }[]): Promise<void> {
    const { tableName } = this.repository
    const ids = idsOf(lost)
    return this.inTurn(vaultId, ids, () =>
      this.repository.database(vaultId).write([tableName, OWED_WRITES], { source: 'device' }, async transaction => {
        const table = transaction.table<Row & CommonFields>(tableName)
        const rows = await table.getMany(ids)
        const owed = await transaction.table(OWED_WRITES).getMany(ids.map(id => owedWriteId(tableName, id)))
        const isAsItWas = ({ filepath, updatedAt }: (typeof lost)[number], index: number) =>
          !owed[index] && rows[index]?.filepath === filepath && rows[index].updatedAt === updatedAt
        await table.deleteMany(idsOf(lost.filter(isAsItWas)))
      }),
    )
  }

  /** Deletes every record that meets the condition. No file is touched. */
  async deleteWhere(vaultId: string, condition: (record: Row) => boolean, source: ChangeSource): Promise<void> {
    const { tableName } = this.repository
    await this.repository.database(vaultId).write([tableName], { source }, async transaction => {
      const table = transaction.table<Row>(tableName)
      await table.deleteMany(idsOf((await table.list()).filter(condition)))
    })
  }

  /** Sets the fields in every record that has the given values, or in all. */
  async modify(vaultId: string, changes: object, where: object | undefined, source: ChangeSource): Promise<void> {
    const { tableName } = this.repository
    const isWanted = (record: Row) =>
      Object.entries(where ?? {}).every(([name, value]) => fieldOf(record, name) === value)
    await this.repository.database(vaultId).write([tableName], { source }, async transaction => {
      const table = transaction.table<Row>(tableName)
      const matching = (await table.list()).filter(isWanted)
      await Promise.all(matching.map(record => table.put({ ...record, ...changes }, record)))
    })
  }

  /**
   * Prepares and stores records. One whose path was taken meanwhile is tried again with the next free name, unless it was
   * only to be added, while the others are stored. Answers what was stored, by id.
   */
  async storeInTurn(
    vaultId: string,
    ids: string[],
    settings: SaveSettings,
    draft: (ids: string[]) => Promise<Draft<Row>[]>,
  ): Promise<Map<string, Row>> {
    const saved = new Map<string, Row>()
    await this.inTurn(vaultId, ids, async () => {
      let waiting = ids
      for (let attempt = 1; waiting.length > 0; attempt++) {
        const drafts = await draft(waiting)
        if (drafts.length === 0) return
        const refused = new Set(await storeDrafts(this.repository, vaultId, drafts, settings))
        for (const stored of drafts) if (!refused.has(stored)) saved.set(stored.id, wholeRecord(stored))
        waiting = settings.areNew ? [] : idsOf([...refused])
        if (waiting.length > 0 && attempt === ATTEMPTS) {
          throw new UniqueValueTaken(this.repository.tableName, waiting.join(', '), undefined)
        }
      }
    })
    return saved
  }

  /** Drafts of the stored records. Fails for one that cannot be decrypted, since a save would replace what it says. */
  async draftStored(vaultId: string, ids: string[]): Promise<Draft<Row>[]> {
    if (ids.length === 0) return []
    const { repository } = this
    const { tableName } = repository
    const lastWritten = ids.length === 1 ? repository.database(vaultId).lastWritten<Row>(tableName, ids[0]!) : null
    const rows = lastWritten ? [lastWritten] : await repository.table(vaultId).getExisting(ids)
    const opened = await repository.open(vaultId, rows)
    if (opened.some(sealedTextOf) && repository.vault(vaultId))
      throw new Error(`Records of ${tableName} could not be opened`)
    return rows.map((row, index) => draftOf(row, opened[index]!))
  }

  /** Answers the whole records in the order given, and only the id for a change that did not apply. */
  private async saveFields(vaultId: string, records: Fields<Row>[], settings: SaveSettings): Promise<Row[]> {
    const given = new Map<string, Fields<Row>>()
    for (const record of records) given.set(record.id, { ...given.get(record.id), ...record })

    const saved = await this.storeInTurn(vaultId, [...given.keys()], settings, async ids => {
      const stored = await this.draftStored(vaultId, settings.areNew ? [] : ids)
      const found = new Map(stored.map(draft => [draft.id, draft]))
      return ids.flatMap(id => {
        const change = this.repository.settleChange(given.get(id)!, found.get(id)?.stored ?? null)
        return change ? this.draftChange(vaultId, change, found.get(id)) : []
      })
    })
    return records.map(({ id }) => saved.get(id) ?? ({ id } as Row))
  }

  /** Lays what is given over what is stored. */
  private draftChange(vaultId: string, given: Fields<Row>, found?: Draft<Row>): Draft<Row> {
    const { read = null, stored = null } = found ?? {}
    const fields: Draft<Row>['fields'] = { ...this.repository.mergeFields(given, stored) }
    if (vaultId) fields.vaultId = vaultId
    fields.createdAt ??= stored?.createdAt ?? new Date().toISOString()
    // A file gets the time of its record. By that the next start sees that both say the same.
    if (!stored) fields.updatedAt ??= fields.createdAt
    return { id: given.id, read, stored, given, fields }
  }

  /** An importer may find a file that has a record already. Its path tells which, and the record keeps its id. */
  private async takeIdsOfPaths(vaultId: string, records: Fields<Row>[]): Promise<Fields<Row>[]> {
    const paths = this.repository.paths(vaultId)
    await paths?.ready()
    const known = records.map(pathOf).flatMap(path => (path && paths?.has(path) ? path : []))
    if (known.length === 0) return records

    const holders = await this.repository.listByFilepath(vaultId, known)
    const idByPath = new Map(holders.map(holder => [pathOf(holder), holder.id]))
    return records.map(record => ({ ...record, id: idByPath.get(pathOf(record)) ?? record.id }))
  }
}
