import { imageSize } from 'image-size'
import type { Storage } from '../storage/Storage'
import type { Scope } from '../records/Records'
import { withoutOrigin } from './withoutOrigin'

/** In pixels, as far as it is known. */
export interface PictureSize {
  width?: number
  height?: number
}

const mostSizes = 100_000
/** Milliseconds for one page. The next visit measures further pictures. */
const longestMeasuring = 250
/** Bytes. Before it tells its size, a photo can hold a small copy of itself. */
const longestStart = 300_000

/**
 * Answers the sizes of those pictures that strangers get. A page leaves their places free until they come. Each is
 * measured once, since its bytes have to be read.
 */
export function pictureSizes(storage: Storage): (scope: Scope, ids: Iterable<string>) => Map<string, PictureSize> {
  const known = new Map<string, PictureSize | null>()

  return ({ userId, vaultId }, ids) => {
    const end = performance.now() + longestMeasuring
    const rows = storage.all<{ row: number; id: string; length: number }>(
      `SELECT rowid AS row, id, length(bytes) AS length FROM imageBytes
       WHERE userId = ? AND vaultId = ? AND id IN (SELECT value FROM json_each(?))`,
      ...[userId, vaultId, JSON.stringify([...ids])],
    )
    const sizes = rows.map(({ row, id, length }) => {
      const key = `${row}/${length}`
      if (!known.has(key) && performance.now() < end) {
        if (known.size >= mostSizes) known.clear()
        known.set(key, measure(row))
      }
      return [id, known.get(key)] as const
    })
    return new Map(sizes.flatMap(([id, size = {}]) => (size ? [[id, size]] : [])))
  }

  /** Null where the picture may not leave. */
  function measure(row: number): PictureSize | null {
    const sql = `SELECT substr(bytes, 1, ${longestStart}) AS start FROM imageBytes WHERE rowid = ?`
    const start = withoutOrigin(Buffer.from(storage.one<{ start: ArrayBuffer }>(sql, row)!.start))
    if (!start) return null
    try {
      const { width, height, orientation = 1 } = imageSize(start)
      // From 5 on, the camera lay on its side.
      return orientation < 5 ? { width, height } : { width: height, height: width }
    } catch {
      return {}
    }
  }
}
