/** The database was closed, or was never opened. It stays so until someone opens it. */
export class DatabaseClosedError extends Error {
  override readonly name = 'DatabaseClosedError'

  constructor(database: string) {
    super(`Database ${database} is closed`)
  }
}

/** Another row of the table holds the same value under a unique index. */
export class UniqueValueTaken extends Error {
  override readonly name = 'UniqueValueTaken'

  constructor(table: string, key: unknown, cause: unknown) {
    super(`A unique value of ${table}/${key} belongs to another row`, { cause })
  }
}
