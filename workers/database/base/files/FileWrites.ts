import type { FileFailure, FileOutcome } from '@/shared/vaultFolder'
import { KeyedQueue } from '../../KeyedQueue'
import { reportUnlessClosed } from '../../layer/errors'
import type { RecordFiles } from '../RecordFiles'
import { asOnDisk, OWED_WRITES, owedWriteId, oweFileWrite, readOwedWrites, type OwedWrite } from './owedWrites'

const AT_ONCE = 50
const FIRST_RETRY = 5_000
const LONGEST_PAUSE = 600_000

/** A record with its file, on the way to the host. */
interface Job<Row> {
  owed: OwedWrite
  /** As stored, and opened; null when it was deleted. */
  stored: Row | null
  record: Row | null
  failure?: FileFailure
}

/**
 * Brings the files of one table up to date with their records, one write a record at a time. Changes made during a
 * write go together into the next one, and what fails is tried again.
 */
export class FileWrites<Row extends { id: string }> {
  private readonly queue = new KeyedQueue()
  private readonly pauses = new Map<string, number>()
  private readonly retries = new Map<string, ReturnType<typeof setTimeout>>()

  constructor(private readonly repository: RecordFiles<Row>) {}

  /** Resolves when the files are written, or have to be tried again later. Answers how many are still owed. */
  async settle(vaultId: string, ids: readonly string[]): Promise<number> {
    const keys = ids.map(id => `${vaultId}/${id}`)
    const failures = await this.queue.run(keys, async () => {
      const failed: FileFailure[] = []
      for (let waiting = ids; waiting.length > 0;) waiting = await this.writeOnce(vaultId, waiting, failed)
      return failed
    })
    if (failures.length > 0) this.retryLater(vaultId, failures[0]!)
    return failures.length
  }

  /** Makes up for everything that a crash, a full disk or an absent one has left undone. */
  async settleAll(vaultId: string): Promise<number> {
    clearTimeout(this.retries.get(vaultId))
    this.retries.delete(vaultId)
    const ids = [...(await this.listOwed(vaultId))]
    const stillOwed = ids.length > 0 ? await this.settle(vaultId, ids) : 0
    if (stillOwed === 0) this.pauses.delete(vaultId)
    return stillOwed
  }

  /** The records whose files are not up to date, or not there yet. */
  async listOwed(vaultId: string): Promise<Set<string>> {
    const owed = await this.repository.database(vaultId).table<OwedWrite>(OWED_WRITES).list()
    return new Set(owed.filter(({ table }) => table === this.repository.tableName).map(({ recordId }) => recordId))
  }

  /** The file of a record that is no longer stored. */
  async remove(vaultId: string, record: Row): Promise<number> {
    const { tableName } = this.repository
    await this.repository.database(vaultId).write([OWED_WRITES], {}, async transaction => {
      const owed = await readOwedWrites(transaction, tableName, [record.id])
      await oweFileWrite(transaction, tableName, record.id, record, owed.get(record.id))
    })
    return this.settle(vaultId, [record.id])
  }

  /** Answers the records that were changed again meanwhile. */
  private async writeOnce(vaultId: string, ids: readonly string[], failed: FileFailure[]): Promise<string[]> {
    const jobs = await this.readJobs(vaultId, ids)
    const isNew = ({ owed, record }: Job<Row>) => record !== null && !(owed.onDisk as { filepath?: string })?.filepath
    const created = jobs.filter(isNew)
    const others = jobs.filter(job => !isNew(job))

    if (created.length > 1) await this.createBatch(vaultId, created)
    else others.push(...created)
    for (let start = 0; start < others.length; start += AT_ONCE) {
      await Promise.all(others.slice(start, start + AT_ONCE).map(job => this.write(job)))
    }
    failed.push(...jobs.flatMap(({ failure }) => failure ?? []))
    return this.clear(
      vaultId,
      jobs.filter(job => !job.failure),
    )
  }

  private async readJobs(vaultId: string, ids: readonly string[]): Promise<Job<Row>[]> {
    const { repository } = this
    const { tableName } = repository
    const { owed, stored } = await repository.database(vaultId).read([OWED_WRITES, tableName], async transaction => {
      const rows = await transaction.table<OwedWrite>(OWED_WRITES).getMany(ids.map(id => owedWriteId(tableName, id)))
      const found = rows.filter(row => row !== null)
      const records = await transaction.table<Row>(tableName).getMany(found.map(({ recordId }) => recordId))
      return { owed: found, stored: records }
    })
    const existing = stored.filter(record => record !== null)
    const opened = await repository.open(vaultId, existing)
    const texts = await this.convertLocal(vaultId, opened)
    const records = new Map(opened.map((record, index) => [record.id, { ...record, mdContent: texts[index] }]))
    return owed.map((row, index) => ({
      owed: row,
      stored: stored[index] ?? null,
      record: records.get(row.recordId) ?? null,
    }))
  }

  /** A page that came from another device may have no markdown yet. */
  private convertLocal(vaultId: string, records: Row[]): Promise<(string | undefined)[]> {
    const { repository } = this
    if (repository.shouldStoreLocally) return repository.convertContentForWriting(vaultId, records)
    return Promise.resolve(records.map(record => (record as { mdContent?: string }).mdContent))
  }

  private async createBatch(vaultId: string, jobs: Job<Row>[]): Promise<void> {
    const records = jobs.flatMap(({ record }) => record ?? [])
    try {
      const outcomes = (await this.repository.writer?.createBatch(vaultId, records)) ?? []
      jobs.forEach((job, index) => (job.failure = outcomes[index]?.failure))
    } catch (error) {
      for (const job of jobs) job.failure = unanswered(error)
    }
  }

  private async write(job: Job<Row>): Promise<void> {
    const { owed, record } = job
    const onDisk = owed.onDisk as Row | null
    try {
      let outcome: FileOutcome | null | undefined
      if (record) outcome = await this.repository.writeToDevice(record, onDisk)
      else if (onDisk) outcome = await this.repository.writer?.delete(onDisk)
      job.failure = outcome?.failure
    } catch (error) {
      job.failure = unanswered(error)
    }
  }

  /** Nothing is owed any more for records that are still as they were written. */
  private clear(vaultId: string, written: Job<Row>[]): Promise<string[]> {
    if (written.length === 0) return Promise.resolve([])
    return this.repository.database(vaultId).write([OWED_WRITES], {}, async transaction => {
      const owedWrites = transaction.table<OwedWrite>(OWED_WRITES)
      const changedAgain: string[] = []
      for (const { owed, stored } of written) {
        const now = await owedWrites.get(owed.id)
        if (now?.stamp === owed.stamp) await owedWrites.delete(owed.id)
        else if (now) {
          await owedWrites.put({ ...now, onDisk: asOnDisk(stored) })
          changedAgain.push(owed.recordId)
        }
      }
      return changedAgain
    })
  }

  private retryLater(vaultId: string, failure: FileFailure): void {
    const pause = this.pauses.get(vaultId)
    if (!pause) this.repository.reportUnwritten(vaultId, failure)
    if (this.retries.has(vaultId)) return

    const next = pause ? Math.min(pause * 2, LONGEST_PAUSE) : FIRST_RETRY
    this.pauses.set(vaultId, next)
    const retry = () => {
      this.settleAll(vaultId).catch(reportUnlessClosed(`Files of vault ${vaultId} could not be written`))
    }
    this.retries.set(vaultId, setTimeout(retry, next))
  }
}

function unanswered(error: unknown): FileFailure {
  return { code: 'failed', message: error instanceof Error ? error.message : String(error) }
}
