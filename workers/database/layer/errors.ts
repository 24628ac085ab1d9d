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

/** Nothing was stored, since the browser got no more room on the disk. */
export function isStorageFull(error: unknown): boolean {
  return isCausedBy(['QuotaExceededError'], error)
}

/** Nor was it when the browser has lost its files or could not write them. As a rule the disk is full then too. */
export function isStorageLost(error: unknown): boolean {
  return isCausedBy(['QuotaExceededError', 'AbortError', 'InvalidStateError', 'UnknownError'], error)
}

/** A newer version of the application has changed the database, which this one cannot open any more. */
export function isOutdated(error: unknown): boolean {
  return isCausedBy(['VersionError'], error)
}

function isCausedBy(names: string[], error: unknown): boolean {
  return error instanceof Error && (names.includes(error.name) || isCausedBy(names, error.cause))
}

/** For work that nobody waits for: that the database was closed meanwhile is no failure of it. */
export function reportUnlessClosed(message: string): (error: unknown) => void {
  return error => {
    if (!(error instanceof DatabaseClosedError)) console.error(message, error)
  }
}
