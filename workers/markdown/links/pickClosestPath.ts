import type { IndexedRecord } from '@/shared/bus/requests/utils'
import { withSlashes, type ConversionContext } from '../ConversionContext'

/** The candidate that shares the most folders with the page; of equals the one with the shortest path. */
export function pickClosestPath(candidates: IndexedRecord[], { storage, entity }: ConversionContext): IndexedRecord {
  const pageFolders = withSlashes(entity.filepath ?? '', storage.sep)
    .split('/')
    .slice(0, -1)
  const scored = candidates.map(record => {
    const path = withSlashes(record.filepath ?? '', storage.sep)
    const folders = path.split('/')
    const away = pageFolders.findIndex((folder, at) => folder !== folders[at])
    return { record, shared: away < 0 ? pageFolders.length : away, length: path.length }
  })
  return scored.reduce((best, one) =>
    one.shared > best.shared || (one.shared === best.shared && one.length < best.length) ? one : best,
  ).record
}
