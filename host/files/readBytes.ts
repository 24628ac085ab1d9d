import { closeSync, lstat, open, read, type Stats } from 'node:fs'
import { readFile } from 'node:fs/promises'

/**
 * A file's bytes and its status. An import reads ten thousand files: this takes a third of the time that the promises
 * of the file system need. Of what is no plain file, or larger than asked for, there is only the status.
 */
export function readBytes(path: string, largest: number): Promise<{ bytes: Buffer; stats: Stats }> {
  return new Promise((resolve, reject) => {
    lstat(path, (error, stats) => {
      if (error) return reject(error)
      if (!stats.isFile() || stats.size > largest) return resolve({ bytes: Buffer.alloc(0), stats })
      open(path, 'r', (error, file) => {
        if (error) return reject(error)
        // One byte more than there should be, to notice a file that grows.
        const buffer = Buffer.allocUnsafe(stats.size + 1)
        read(file, buffer, 0, buffer.length, 0, (error, count) => {
          closeNow(file)
          if (error) return reject(error)
          if (count === stats.size) return resolve({ bytes: buffer.subarray(0, count), stats })
          readFile(path).then(bytes => resolve({ bytes, stats }), reject)
        })
      })
    })
  })
}

/** It takes less time than handing it to another thread. */
function closeNow(file: number): void {
  try {
    closeSync(file)
  } catch {
    // Nothing was written, so nothing is lost.
  }
}
