import { closeSync, existsSync, openSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'
import { claimFolder } from './claimFolder'
import { DataFolderError } from './DataFolderError'
import { schemaSteps } from './schema'

type Value = string | number | Buffer | null

/** The one database in the data folder. A write is on disk when its call returns. */
export class Storage {
  private readonly lock: Database.Database
  private readonly database: Database.Database
  private readonly statements = new Map<string, Database.Statement>()
  private readonly logEmptying = setInterval(() => this.emptyLog(), 60_000).unref()

  constructor(private readonly folder: string) {
    this.lock = claimFolder(folder)
    try {
      this.database = this.open()
      this.applySchema()
    } catch (cause) {
      const { code } = cause as { code?: string }
      if (code !== 'SQLITE_NOTADB' && code !== 'SQLITE_CORRUPT') throw cause
      throw new DataFolderError(
        `The database in ${folder} is damaged. Put the folder back from a backup, or name another one with --data.`,
        { cause },
      )
    }
  }

  run(sql: string, ...values: Value[]): void {
    this.prepare(sql).run(values)
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.prepare(sql).all(values) as Row[]
  }

  one<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0]
  }

  /**
   * Does all of the work in one transaction, or nothing of it. Inside of another call it is a part of that transaction.
   */
  together<Result>(work: () => Result): Result {
    const { database } = this
    if (database.inTransaction) return work()
    database.exec('BEGIN')
    try {
      const result = work()
      database.exec('COMMIT')
      return result
    } catch (error) {
      // When the disk is full, the database has ended the transaction by itself.
      if (database.inTransaction) database.exec('ROLLBACK')
      throw error
    }
  }

  get isOpen(): boolean {
    return this.database.open
  }

  close(): void {
    clearInterval(this.logEmptying)
    this.emptyLog()
    this.database.close()
    this.lock.close()
  }

  private open(): Database.Database {
    const file = join(this.folder, 'velnor.sqlite')
    // The database would make a file that everybody on the machine can read. The files that it puts beside this one get
    // the same rights.
    closeSync(openSync(file, 'a', 0o600))
    const database = new Database(file)
    database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON')
    // Overwrites deleted content with zeros. Otherwise what was deleted, or replaced by its sealed form, could still be
    // read in the file.
    database.exec('PRAGMA secure_delete = ON')
    return database
  }

  private applySchema(): void {
    const version = this.one<{ user_version: number }>('PRAGMA user_version')!.user_version
    if (version === 0 && existsSync(join(this.folder, 'secret'))) {
      throw new DataFolderError(
        `The database in ${this.folder} is gone, though a backend has kept data there. ` +
          'Put the folder back from a backup; to begin anew, delete the file "secret" in it.',
      )
    }
    if (version > schemaSteps.length) {
      throw new DataFolderError(
        `A newer version of velnor has written the data in ${this.folder}. Start that one, or put back a backup from before.`,
      )
    }
    for (const [index, step] of schemaSteps.entries()) {
      if (index >= version) this.together(() => this.database.exec(`${step}; PRAGMA user_version = ${index + 1}`))
    }
  }

  /** The log of the database holds former states of records until it is written over. So it is emptied now and then. */
  private emptyLog(): void {
    try {
      this.database.exec('PRAGMA wal_checkpoint(TRUNCATE)')
    } catch (error) {
      // When the disk is full, the log stays as it is, and everything can still be read.
      console.error('The log of the database could not be emptied', error)
    }
  }

  private prepare(sql: string): Database.Statement {
    if (!this.statements.has(sql)) this.statements.set(sql, this.database.prepare(sql))
    return this.statements.get(sql)!
  }
}
