/**
 * The id of a record that is made from a file: a UUID of version 7, which holds the time. So every device sees that the
 * record began as a file, and when, whatever has been made of it since.
 */
export function createFileId(now = Date.now()): string {
  const time = now.toString(16).padStart(12, '0')
  return `${time.slice(0, 8)}-${time.slice(8)}-7${crypto.randomUUID().slice(15)}`
}

/** Null for a record that was made in velnor. */
export function readFileIdTime(id: string): number | null {
  return /^[\da-f]{8}-[\da-f]{4}-7/.test(id) ? parseInt(id.slice(0, 8) + id.slice(9, 13), 16) : null
}
