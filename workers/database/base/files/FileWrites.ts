import { partition } from 'lodash-es'
import { stringHash } from '@/shared/stringHash'
import {
  FileFailureCode,
  lastSegment,
  type FileFailure,
  type FileOutcome,
  type ForeignText,
} from '@/shared/vaultFolder'
import { KeyedQueue } from '@/shared/timing'
import { reportUnlessClosed } from '../../layer/errors'
import type { WriteTransaction } from '../../layer/Transaction'
import type { BaseIndexedDB } from '../BaseIndexedDB'
import { bodyOf, markdownOf, pathOf, type CommonFields } from '../Fields'
import { findOnDisk } from './findOnDisk'
import { inFolderOrder } from './inFolderOrder'
import {
  asOnDisk,
  listUnsettled,
  OWED_WRITES,
  owedWriteId,
  owesWrites,
  placesOf,
  unsettledPaths,
  type Attempt,
  type OwedWrite,
} from './owedWrites'
import { WritePace } from './WritePace'
import { findTakenPlaces, giveUpPlaces, withoutTaken } from './takenPlaces'

const AT_ONCE = 50
const FIRST_RETRY = 5_000
const LONGEST_PAUSE = 60_000
/** How often in a row records take in what others have written before their files wait. */
const MOST_ROUNDS = 4
/** A pause of at least this length is cut short when another file of the vault could be written. */
const LONG_PAUSE = 40_000

type Settings =
  | 'context'
  | 'tableName'
  | 'contentKey'
  | 'shouldStoreLocally'
  | 'fileExtension'
  | 'placing'
  | 'pacesFiles'
  | 'isKnownByPath'
type Reading = 'database' | 'vault' | 'paths' | 'open'
type Writing = 'parser' | 'writer' | 'writeToDevice' | 'takeIn'
type FiledTable<Row extends { id: string }> = Pick<BaseIndexedDB<Row>, Settings | Reading | Writing>

interface Write extends Attempt {
  text?: string
}

/** A record with its file, on the way to the host. */
interface Job<Row> {
  owed: OwedWrite
  /** Where its file has lain since it was written last, as far as is known. */
  places: string[]
  /** As stored, and opened; null when it was deleted. */
  stored: Row | null
  record: Row | null
  failure?: FileFailure
  /** Nothing was written, since another program has written this in the file. */
  unread?: ForeignText
  /** The host never answered, so the file may have been written or not. */
  isUnanswered?: boolean
}

interface Written<Row> {
  failures: FileFailure[]
  /** Their files wait until the records have what others wrote there. */
  unread: Job<Row>[]
  /** Records whose files wait for a folder. */
  heldUp: string[]
}

/**
 * Brings the files of one table up to date with their records.
 *
 * A save stores the record together with an "owed write" (`owe`) and then calls `start`. That reads the record back,
 * hands the text of its file to the host, and deletes the owed write when the host has written the file.
 *
 * Example: while "Trip.md" is being written, the page is renamed to "Rome". The owed write stays, still knows that the
 * file is "Trip.md", and the next round moves it to "Rome.md". If the disk is full instead, the rounds are repeated
 * after ever longer pauses, also after a restart.
 */
export class FileWrites<Row extends { id: string }> {
  private readonly run = crypto.randomUUID()
  private readonly queue = new KeyedQueue()
  private readonly pauses = new Map<string, number>()
  private readonly retries = new Map<string, ReturnType<typeof setTimeout>>()

  /** Writes that the host is busy with, by vault and record. */
  private readonly current = new Map<string, Write>()

  readonly pace = new WritePace()

  constructor(private readonly repository: FiledTable<Row>) {}

  /** Folders are moved alone; pages and images are written beside each other, but never while a folder moves. */
  inPlace<Result>(vaultId: string, work: () => Promise<Result>): Promise<Result> {
    const { placing, context } = this.repository
    const places = placing && context.$deviceService.vaultDatabases.getVaultDatabase(vaultId)?.places
    return places ? places[placing](work) : work()
  }

  /** The path of a record, and former ones at which its file may still lie. They count as free for this record. */
  ownPaths(vaultId: string, recordId: string, current: string | null): string[] {
    const held = this.repository.paths(vaultId)?.heldFor(owedWriteId(this.repository.tableName, recordId)) ?? []
    return current ? [current, ...held] : [...held]
  }

  /** What is owed for these records so far. */
  async readOwed(transaction: WriteTransaction, recordIds: readonly string[]): Promise<Map<string, OwedWrite>> {
    const keys = recordIds.map(id => owedWriteId(this.repository.tableName, id))
    const owed = recordIds.length > 0 ? await transaction.table<OwedWrite>(OWED_WRITES).getExisting(keys) : []
    return new Map(owed.map(row => [row.recordId, row]))
  }

  /**
   * Adds the write of which nobody knows whether the file has it: the host is busy with it or never answered, or the
   * application ended before the answer was noted. `record` is as it was handed to the host.
   */
  private withLastAttempt(vaultId: string, owed: OwedWrite, record: CommonFields | null): OwedWrite {
    const left = owed.stamp.startsWith(this.run) ? undefined : this.writeOf(record)
    const attempt = toAttempt(this.current.get(`${vaultId}/${owed.recordId}`) ?? left)
    return attempt ? { ...owed, attempts: [...(owed.attempts ?? []), attempt] } : owed
  }

  /** Notes in the transaction that deletes a record that its file has to go. */
  oweRemoval(
    transaction: WriteTransaction,
    vaultId: string,
    record: Row,
    earlier: OwedWrite | undefined,
  ): Promise<void> {
    return this.owe(transaction, vaultId, record.id, record, earlier, earlier && asOnDisk(record))
  }

  /**
   * Notes in the transaction that changes a record that its file has to follow. `stored` is the record before the
   * change, which is what the file holds, unless an earlier change has not been written either: then the file is older
   * still, and what was noted for that change stays.
   */
  async owe(
    transaction: WriteTransaction,
    vaultId: string,
    recordId: string,
    stored: CommonFields | null,
    earlier: OwedWrite | undefined,
    deleted?: OwedWrite['deleted'],
  ): Promise<void> {
    const { tableName: table } = this.repository
    const attempts = earlier && this.withLastAttempt(vaultId, earlier, stored).attempts
    const owed: OwedWrite = {
      id: owedWriteId(table, recordId),
      table,
      recordId,
      stamp: `${this.run} ${crypto.randomUUID()}`,
      onDisk: earlier ? earlier.onDisk : asOnDisk(stored),
      ...(attempts && { attempts }),
    }
    this.repository.paths(vaultId)?.hold(owed.id, placesOf(owed))
    await transaction.table<OwedWrite>(OWED_WRITES).put({ ...owed, ...(deleted && { deleted }) })
  }

  /** Called after a save. The saving code does not wait for the files. */
  start(vaultId: string, ids: readonly string[], isFromOthers = false): void {
    const write = (some: readonly string[]) => {
      const failure = `Files of ${this.repository.tableName} in vault ${vaultId} are still to be written`
      this.settle(vaultId, some).catch(reportUnlessClosed(failure))
    }
    const isPaced = this.repository.pacesFiles && this.repository.vault(vaultId)?.type === 'remote'
    const present = isPaced
      ? ids.filter(id => !this.pace.holds(`${vaultId}/${id}`, () => write([id]), isFromOthers))
      : ids
    if (present.length > 0) write(present)
  }

  private writeOf(record: CommonFields | null): Write | undefined {
    if (!record?.filepath) return undefined
    const { filepath, mdContent: text, encryptionKey, encryptedData, updatedAt } = record
    if (this.repository.fileExtension !== '.md') return { filepath, updatedAt }
    return encryptedData ? { filepath, sealed: { encryptionKey, encryptedData } } : { filepath, text }
  }

  /** Resolves when the files are written, or have to be tried again later. Answers how many are still owed. */
  async settle(vaultId: string, ids: readonly string[]): Promise<number> {
    const keys = ids.map(id => `${vaultId}/${id}`)
    // What another program writes there from now on is read at once: no later write takes it in.
    for (const key of keys) this.pace.endWaiting(key)
    const failures = await this.queue.run(keys, () => this.writeInRounds(vaultId, ids))
    if (failures.length > 0) this.retryLater(vaultId, failures)
    // The last one that waited may be written by now.
    else if (this.pauses.has(vaultId) && !(await this.owesAny(vaultId))) await this.settleAll(vaultId)
    return failures.length
  }

  /** Moves away what only still lies at these paths, since its record has another by now. */
  async settleAt(vaultId: string, paths: readonly string[]): Promise<void> {
    const holders = this.repository.paths(vaultId)?.listHolders(paths) ?? []
    const rows = await this.repository.database(vaultId).table<OwedWrite>(OWED_WRITES).getExisting(holders)
    const ids = rows.flatMap(({ table, recordId }) => (table === this.repository.tableName ? recordId : []))
    if (ids.length > 0) await this.settle(vaultId, ids)
  }

  /** Resolves when nothing is being written for this record, nor waits for a pause. */
  async settled(vaultId: string, id: string): Promise<void> {
    await this.pace.released(`${vaultId}/${id}`)
    await this.queue.settled(`${vaultId}/${id}`)
  }

  /** Called when any file of the vault could be written: a full or missing disk may be back. */
  hasten(vaultId: string): void {
    if ((this.pauses.get(vaultId) ?? 0) >= LONG_PAUSE) this.retrySoon(vaultId)
  }

  /** Called when the cloud can be reached again, from which the bytes of pictures come. */
  retrySoon(vaultId: string): void {
    if (!this.pauses.has(vaultId)) return
    this.pauses.set(vaultId, FIRST_RETRY)
    if (this.retries.has(vaultId)) this.retryAfter(vaultId, FIRST_RETRY)
  }

  /** Writes all that is owed, for example after a start or when the disk is back. */
  async settleAll(vaultId: string): Promise<number> {
    clearTimeout(this.retries.get(vaultId))
    this.retries.delete(vaultId)
    const ids = [...(await this.listOwed(vaultId))]
    const stillOwed = ids.length > 0 ? await this.settle(vaultId, ids) : 0
    if (stillOwed === 0 && this.pauses.delete(vaultId)) this.tellRefused(vaultId)
    return stillOwed
  }

  private owesAny(vaultId: string): Promise<boolean> {
    const { tableName } = this.repository
    return this.repository.database(vaultId).read([OWED_WRITES], transaction => owesWrites(transaction, tableName))
  }

  /** The records whose files are not up to date, or not there yet. */
  async listOwed(vaultId: string): Promise<Set<string>> {
    const owed = await this.repository.database(vaultId).table<OwedWrite>(OWED_WRITES).list()
    return new Set(owed.filter(({ table }) => table === this.repository.tableName).map(({ recordId }) => recordId))
  }

  /**
   * Those of the records whose text or path their file does not have yet. When another program changes such a file, it
   * has not seen the present text, and what it wrote must not replace the record.
   */
  async listUnwritten(vaultId: string, records: readonly Row[]): Promise<Set<string>> {
    if (records.length === 0) return new Set()
    const ids = records.map(({ id }) => owedWriteId(this.repository.tableName, id))
    const owed = await this.repository.database(vaultId).table<OwedWrite>(OWED_WRITES).getExisting(ids)
    const files = new Map((await this.openOwed(vaultId, owed)).map(row => [row.recordId, row.onDisk]))
    const isUnwritten = (record: Row) => {
      const file = files.get(record.id)
      return file !== undefined && (markdownOf(file) !== markdownOf(record) || pathOf(file) !== pathOf(record))
    }
    return new Set(records.filter(isUnwritten).map(({ id }) => id))
  }

  /**
   * What others have written in a file comes into its record first. That ends, since each round needs another change by them.
   * While they never stop, the file waits.
   */
  private async writeInRounds(vaultId: string, ids: readonly string[]): Promise<FileFailure[]> {
    const failures: FileFailure[] = []
    let waiting = ids
    for (let round = 1; waiting.length > 0; round++) {
      const written = await this.writeInPlace(vaultId, waiting)
      const takeIn = async (job: Job<Row>) => (round > MOST_ROUNDS ? othersAreWriting : this.takeIn(vaultId, job))
      const taken = await Promise.all(written.unread.map(takeIn))
      failures.push(...written.failures, ...taken.flatMap(failure => failure ?? []))
      waiting = written.unread.flatMap(({ owed }, index) => (taken[index] ? [] : owed.recordId))
    }
    return failures
  }

  private async takeIn(vaultId: string, { owed, unread }: Job<Row>): Promise<FileFailure | null> {
    // A record that had no path had no file either: what the one there said before is not known.
    const onDisk = pathOf(owed.onDisk) ? owed.onDisk : null
    try {
      await this.repository.takeIn(vaultId, owed.recordId, unread!, onDisk)
      return null
    } catch (error) {
      return unavailable(`What others wrote in the file of ${owed.id} was not taken in: ${String(error)}`)
    }
  }

  /**
   * A page's path is made from the path of its folder's record, so that folder has to be moved on disk first. Other pages
   * do not wait for it: it may be refused for as long as it belongs to somebody else.
   */
  private async writeInPlace(vaultId: string, ids: readonly string[]): Promise<Written<Row>> {
    const { Projects } = this.repository.context.$deviceService
    const written: Written<Row> = { failures: [], unread: [], heldUp: [] }
    let waiting = ids
    for (let areRefused = false; ;) {
      await this.inPlace(vaultId, () => this.writeAll(vaultId, waiting, written))
      waiting = written.heldUp.splice(0)
      if (areRefused) written.failures.push(...waiting.map(() => foldersAreMissing))
      if (areRefused || waiting.length === 0) return written
      areRefused = (await Projects.files.settleAll(vaultId)) > 0
    }
  }

  private async writeAll(vaultId: string, ids: readonly string[], written: Written<Row>): Promise<void> {
    // Folders lie in each other, so they are written all together.
    let waiting = this.repository.placing === 'alone' ? [...(await this.listOwed(vaultId))] : ids
    while (waiting.length > 0) waiting = await this.writeOnce(vaultId, waiting, written)
  }

  /** Answers the records that were changed again meanwhile. */
  private async writeOnce(
    vaultId: string,
    ids: readonly string[],
    { failures, unread, heldUp }: Written<Row>,
  ): Promise<string[]> {
    const jobs = await this.readJobs(vaultId, ids, heldUp)
    if (this.repository.placing === 'alone') await this.writeInOrder(vaultId, jobs)
    else await this.writeTogether(vaultId, jobs)
    failures.push(...jobs.flatMap(({ failure }) => failure ?? []))
    this.noteRefused(vaultId, jobs)
    unread.push(...jobs.filter(job => job.unread))
    const written = jobs.filter(job => !job.failure && !job.unread)
    if (written.length > 0) this.repository.context.$deviceService.folders.hastenOwedWrites(vaultId)
    await this.removeLeftDirectories(vaultId, jobs)
    const changedAgain = await this.clear(vaultId, written)
    // Kept after an unanswered write: the next change has to know that the file may hold that text.
    for (const { owed, isUnanswered } of jobs) if (!isUnanswered) this.current.delete(`${vaultId}/${owed.recordId}`)
    return changedAgain
  }

  /**
   * Before it is noted that the files were written: after a crash they are looked at again. A picture that could not be
   * written may have left as well, since its file can be missing until its bytes are here.
   */
  private async removeLeftDirectories(vaultId: string, jobs: Job<Row>[]): Promise<void> {
    const { placing, context } = this.repository
    if (!placing) return
    const left = jobs.filter(({ failure }) => !failure || placing === 'beside')
    const moves = left.map(({ owed, places, record }) => [owed.id, { from: places, to: pathOf(record) }] as const)
    await context.$deviceService.Projects.removeLeft(vaultId, new Map(moves))
  }

  /** When a folder cannot be moved, those wait whose paths lead through it, or in which it lies. */
  private async writeInOrder(vaultId: string, jobs: Job<Row>[]): Promise<void> {
    const { sep } = this.repository.context.$config
    const [moved, created] = partition(jobs, ({ owed }) => pathOf(owed.onDisk))
    const moveOf = ({ owed, record }: Job<Row>) => ({ from: pathOf(owed.onDisk), to: pathOf(record) })
    const refused: string[] = []
    const meetsRefused = (path: string) => refused.some(other => path.startsWith(other) || other.startsWith(path))
    const mayWrite = (job: Job<Row>) => {
      if ([...job.places, pathOf(job.record)].some(path => path !== null && meetsRefused(path + sep)))
        job.failure = foldersAreMissing
      return !job.failure
    }
    for (const job of inFolderOrder(moved, moveOf, sep)) {
      if (mayWrite(job)) await this.write(job)
      if (job.failure) refused.push(...unsettledPaths(job.owed, job.record).map(path => path + sep))
    }
    await this.writeTogether(vaultId, created.filter(mayWrite))
  }

  private async writeTogether(vaultId: string, jobs: Job<Row>[]): Promise<void> {
    const isNew = ({ owed, record }: Job<Row>) => record !== null && !pathOf(owed.onDisk)
    const created = jobs.filter(isNew)
    const others = jobs.filter(job => !isNew(job))

    if (created.length > 1) await this.createBatch(vaultId, created)
    else others.push(...created)
    for (let start = 0; start < others.length; start += AT_ONCE) {
      await Promise.all(others.slice(start, start + AT_ONCE).map(job => this.write(job)))
    }
  }

  /** Leaves out those that have to wait for folders, and adds them to `heldUp`. */
  private async readJobs(vaultId: string, ids: readonly string[], heldUp: string[]): Promise<Job<Row>[]> {
    const { repository } = this
    const { tableName, placing, context } = repository
    const folders = context.$deviceService.Projects.tableName
    const read = await repository.database(vaultId).read([OWED_WRITES, tableName, folders], async transaction => {
      const unsettled = placing === 'beside' ? await listUnsettled(transaction, folders) : []
      const isInside = (path: string | null) => unsettled.some(folder => path?.startsWith(folder + context.$config.sep))
      const rows = await transaction.table<OwedWrite>(OWED_WRITES).getMany(ids.map(id => owedWriteId(tableName, id)))
      const present = rows.filter(row => row !== null)
      const all = await transaction.table<Row>(tableName).getMany(present.map(({ recordId }) => recordId))
      const pairs = present.map((row, index) => ({ row, record: all[index] ?? null }))
      const [waiting, free] = partition(pairs, ({ row, record }) => [...placesOf(row), pathOf(record)].some(isInside))
      const records = free.map(({ record }) => record)
      const found = free.map(({ row, record }) => {
        const from = pathOf(row.onDisk)
        // Another file can lie where a page has left. Of one that stays, the host sees what its file says.
        const isLeaving = !repository.isKnownByPath && from && from !== pathOf(record)
        return isLeaving ? this.withLastAttempt(vaultId, row, record) : row
      })
      for (const record of records) if (record) this.begin(vaultId, record)
      const taken = await findTakenPlaces(repository, transaction, vaultId, found, records)
      return { found, taken, stored: records, waiting }
    })
    const { found, taken, stored, waiting } = read
    heldUp.push(...waiting.map(({ row }) => row.recordId))
    if (taken.size > 0) await giveUpPlaces(repository, vaultId, taken)
    const owed = await this.openOwed(
      vaultId,
      found.map(row => withoutTaken(row, taken)),
    )
    const existing = stored.filter(record => record !== null)
    const opened = await repository.open(vaultId, existing)
    const texts = await this.convertContentForWriting(vaultId, opened)
    const records = new Map(opened.map((record, index) => [record.id, { ...record, mdContent: texts[index] }]))
    return Promise.all(
      owed.map(async (row, index) => ({
        owed: row.attempts ? { ...row, onDisk: await findOnDisk(repository.context, vaultId, row) } : row,
        places: placesOf(row),
        stored: stored[index] ?? null,
        record: records.get(row.recordId) ?? null,
      })),
    )
  }

  /** Called within the transaction that reads the record, so that a change right after it finds the write here. */
  private begin(vaultId: string, record: Row): void {
    const write = this.writeOf(record)
    if (write) this.current.set(`${vaultId}/${record.id}`, write)
  }

  /** The host compares a file with the text that we wrote last, so that text is needed in the clear. */
  private openOwed(vaultId: string, owed: OwedWrite[]): Promise<OwedWrite[]> {
    const open = async (sealed: CommonFields) => (await this.repository.open(vaultId, [sealed as Row]))[0] ?? sealed
    const openAttempt = async ({ sealed, ...attempt }: Attempt): Promise<Attempt> => {
      const text = sealed && markdownOf(await open({ id: '', ...sealed }))
      return text === undefined ? attempt : { ...attempt, textHash: stringHash(text) }
    }
    const openRecord = async (record: CommonFields) => (record.encryptedData ? asOnDisk(await open(record)) : record)
    return Promise.all(
      owed.map(async row => ({
        ...row,
        onDisk: row.onDisk && (await openRecord(row.onDisk)),
        deleted: row.deleted && (await openRecord(row.deleted)),
        attempts: row.attempts && (await Promise.all(row.attempts.map(openAttempt))),
      })),
    )
  }

  /**
   * The text of each record's file. Most pages have it already; one that was stored without it is converted here. A page
   * without HTML was listed by the importer, which has not read its file yet: it gets no text, so that the file keeps
   * its own.
   */
  private async convertContentForWriting(vaultId: string, records: Row[]): Promise<(string | undefined)[]> {
    const { shouldStoreLocally, contentKey, parser } = this.repository
    const open = records.filter(
      record => shouldStoreLocally && markdownOf(record) === undefined && bodyOf(record, contentKey),
    )
    const inputs = open.map(record => ({ ...record, vaultId, content: bodyOf(record, contentKey) }))
    const texts = inputs.length > 0 ? await parser.parseBatch(vaultId, inputs) : []
    const converted = new Map(open.map((record, index) => [record, texts[index]]))
    return records.map(record => markdownOf(record) ?? converted.get(record))
  }

  private async createBatch(vaultId: string, jobs: Job<Row>[]): Promise<void> {
    const records = jobs.flatMap(({ record }) => record ?? [])
    try {
      const outcomes = (await this.repository.writer?.createBatch(vaultId, records)) ?? []
      jobs.forEach((job, index) => this.takeOutcome(job, outcomes[index]))
    } catch (error) {
      for (const job of jobs) markUnanswered(job, error)
    }
  }

  private async write(job: Job<Row>): Promise<void> {
    const { owed, record } = job
    const onDisk = owed.onDisk as Row | null
    try {
      let outcome: FileOutcome | null | undefined
      if (record) outcome = await this.repository.writeToDevice(record, onDisk)
      else if (onDisk && (await this.isStillThere(owed)))
        outcome = (await this.completeDeleted(owed)) ?? (await this.repository.writer?.delete(onDisk))
      this.takeOutcome(job, outcome)
    } catch (error) {
      markUnanswered(job, error)
    }
  }

  /**
   * False when the file of a deleted page went right before the application ended, and others have put another one in its
   * place since.
   */
  private async isStillThere({ stamp, onDisk, deleted }: OwedWrite): Promise<boolean> {
    const { isKnownByPath, context } = this.repository
    const texts = [onDisk, deleted ?? null].flatMap(state => markdownOf(state) ?? [])
    if (isKnownByPath || stamp.startsWith(this.run) || texts.length === 0) return true
    const filepath = pathOf(onDisk) ?? ''
    const { payload: file } = await context.invoke('deviceService', 'entity:read', { filepath })
    return file.failure ? true : texts.includes(file.content)
  }

  /**
   * A page that was changed and then deleted goes to the trash with its last words, so these are written first. Answers
   * only a failure that soon passes; a full disk does not keep the file from going.
   */
  private async completeDeleted({ onDisk, deleted }: OwedWrite): Promise<FileOutcome | null> {
    const text = markdownOf(deleted ?? null)
    if (!deleted || text === undefined || text === markdownOf(onDisk)) return null
    // Its folder may be gone already and is made again for this. An empty folder left over is better than lost words.
    const latest: CommonFields = { ...deleted, filepath: pathOf(onDisk) }
    let outcome = await this.repository.writeToDevice(latest as Row, onDisk as Row)
    // Nothing is joined any more. What others wrote stays beside it.
    const before: CommonFields = { ...onDisk!, mdContent: undefined }
    if (outcome?.unread) outcome = await this.repository.writeToDevice(latest as Row, before as Row)
    if (outcome?.keptCopy) this.reportKeptCopy(outcome.keptCopy)
    return outcome?.failure?.code === FileFailureCode.UNAVAILABLE ? outcome : null
  }

  private takeOutcome(job: Job<Row>, outcome: FileOutcome | null | undefined): void {
    job.failure = outcome?.failure
    job.unread = outcome?.unread
    if (outcome?.keptCopy) this.reportKeptCopy(outcome.keptCopy)
  }

  /** Deletes what is no longer owed. Answers the records that were changed while their files were written. */
  private clear(vaultId: string, written: Job<Row>[]): Promise<string[]> {
    if (written.length === 0) return Promise.resolve([])
    return this.repository.database(vaultId).write([OWED_WRITES], {}, async transaction => {
      const owedWrites = transaction.table<OwedWrite>(OWED_WRITES)
      const paths = this.repository.paths(vaultId)
      const changedAgain: string[] = []
      // Side by side, since there can be thousands.
      const work = written.map(async ({ owed, stored }) => {
        const now = await owedWrites.get(owed.id)
        const onDisk = asOnDisk(stored)
        paths?.hold(owed.id, now && now.stamp !== owed.stamp ? placesOf({ onDisk }) : [])
        if (now?.stamp === owed.stamp) await owedWrites.delete(owed.id)
        else if (now) {
          const { attempts: _settled, ...rest } = now
          await owedWrites.put({ ...rest, onDisk })
          changedAgain.push(owed.recordId)
        }
      })
      await Promise.all(work)
      return changedAgain
    })
  }

  private reportKeptCopy(path: string): void {
    const name = lastSegment(path, this.repository.context.$config.sep)
    const message = `Another program changed a file at the same time. Its version is kept as "${name}".`
    this.repository.context.emit('toast', 'message', { message })
  }

  private noteRefused(vaultId: string, jobs: Job<Row>[]): void {
    const { placing, context } = this.repository
    const refused = this.repository.paths(vaultId)?.refused
    const vault = this.repository.vault(vaultId)
    if (!refused || !vault) return
    const [first] = refused.keys()
    let isFolderFree = false
    for (const { failure, owed, record } of jobs) {
      const path = pathOf(owed.onDisk) ?? pathOf(record)
      if (failure?.code === FileFailureCode.NO_ACCESS && path) refused.set(owed.id, path)
      else if (!failure && refused.delete(owed.id)) isFolderFree ||= placing === 'alone'
    }
    if (first !== undefined && !refused.has(first)) this.tellRefused(vaultId)
    // Until now, nobody knew to which pages the files in it belong.
    if (isFolderFree)
      context.$deviceService.folders
        .importLocalChanges(vault)
        .catch(reportUnlessClosed(`What others did in a folder of vault ${vaultId} is not read yet`))
  }

  /** For as long as a file or folder may not be changed, the window names it. */
  private tellRefused(vaultId: string): void {
    const [path] = this.repository.paths(vaultId)?.refused.values() ?? []
    const folder = this.repository.vault(vaultId)?.filepath ?? ''
    const refusedFile = path ? path.slice(folder.length + 1) : null
    this.repository.context.emit('store', 'dispatch:vault/setVaultStatus', { vaultId, refusedFile })
  }

  /**
   * The person is told at the first failure, and not again until a write has succeeded. Of a disk that is away and a file
   * that may not be changed the window tells itself.
   */
  private reportUnwritten(vaultId: string, { code, message }: FileFailure): void {
    console.warn(`Files of ${this.repository.tableName} in vault ${vaultId} could not be written: ${message}`)
    const reason = code === FileFailureCode.NO_SPACE ? 'The disk is full.' : 'The vault folder could not be written.'
    const text = `${reason} Your changes are kept here and written as soon as possible.`
    const isShown = code === FileFailureCode.UNAVAILABLE || code === FileFailureCode.NO_ACCESS
    if (!isShown) this.repository.context.emit('toast', 'message', { message: text })
  }

  private retryLater(vaultId: string, failures: readonly FileFailure[]): void {
    const pause = this.pauses.get(vaultId)
    if (!pause) this.reportUnwritten(vaultId, failures[0]!)
    // Before that, another program may only hold the file for a moment.
    else if (pause > FIRST_RETRY) this.tellRefused(vaultId)
    if (this.retries.has(vaultId)) return

    this.pauses.set(vaultId, pause ?? FIRST_RETRY)
    this.retryAfter(vaultId, pause ?? FIRST_RETRY)
  }

  private retryAfter(vaultId: string, pause: number): void {
    clearTimeout(this.retries.get(vaultId))
    const retry = () => {
      this.retry(vaultId).catch(reportUnlessClosed(`Files of vault ${vaultId} could not be written`))
    }
    this.retries.set(vaultId, setTimeout(retry, pause))
  }

  /** A vault folder that is away, on an unplugged disk for example, is looked for at short intervals. */
  private async retry(vaultId: string): Promise<void> {
    const { context } = this.repository
    const vault = this.repository.vault(vaultId)
    const isAway = vault?.filepath && !(await context.$deviceService.folders.lookForFolder(vault))
    if (isAway) return this.retryAfter(vaultId, FIRST_RETRY)
    // Only retries make the pauses longer, not the writes of new changes in between.
    this.pauses.set(vaultId, Math.min((this.pauses.get(vaultId) ?? FIRST_RETRY) * 2, LONGEST_PAUSE))
    await this.settleAll(vaultId)
  }
}

/** It is tried again, and the person need not be told. */
function unavailable(message: string): FileFailure {
  return { code: FileFailureCode.UNAVAILABLE, message }
}

const othersAreWriting = unavailable('Others go on writing there')
const foldersAreMissing = unavailable('The folders are not where they should be')

function markUnanswered(job: Job<unknown>, error: unknown): void {
  job.failure = { code: 'failed', message: error instanceof Error ? error.message : String(error) }
  job.isUnanswered = true
}

function toAttempt(write: Write | undefined): Attempt | undefined {
  if (write?.text === undefined) return write
  return { filepath: write.filepath, textHash: stringHash(write.text) }
}
