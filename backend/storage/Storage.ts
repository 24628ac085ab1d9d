import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'libsql'
import { schemaSteps } from './schema'

type Value = string | number | Buffer | null

/** The one database in the data folder. A write is on disk when its call returns. */
export class Storage {
  private readonly database: Database.Database
  private readonly statements = new Map<string, Database.Statement>()
  /** The log holds former states of records too, until others happen to be written over them. */
  private readonly logEmptying = setInterval(
    () => this.database.exec('PRAGMA wal_checkpoint(TRUNCATE)'),
    60_000,
  ).unref()

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    this.database = new Database(join(folder, 'velnor.sqlite'))
    this.database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON')
    // What was replaced by its sealed form, or deleted, must not stay readable in the file's free pages.
    this.database.exec('PRAGMA secure_delete = ON')

    const version = this.one<{ user_version: number }>('PRAGMA user_version')!.user_version
    for (const [index, step] of schemaSteps.entries()) {
      if (index >= version) this.together(() => this.database.exec(`${step}; PRAGMA user_version = ${index + 1}`))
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

  /** All of it or nothing; inside of another, as a part of that. */
  together<Result>(work: () => Result): Result {
    return this.database.inTransaction ? work() : this.database.transaction(work)()
  }

  close(): void {
    clearInterval(this.logEmptying)
    this.database.close()
  }

  private prepare(sql: string): Database.Statement {
    if (!this.statements.has(sql)) this.statements.set(sql, this.database.prepare(sql))
    return this.statements.get(sql)!
  }
}
