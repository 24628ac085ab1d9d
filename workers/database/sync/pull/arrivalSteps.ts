import { chunk, partition } from 'lodash-es'
import { idsOf } from '../../base/Fields'
import { moveAttachments, readDayTemplates } from '../../repositories/joinPages'
import type { ArrivalSteps, SyncedRecord } from '../services/SyncableService'
import { chooseBytes } from './chooseBytes'
import { findSameFolders, findSameImages, findSamePages } from './findTwins'
import { followMergedImages, showMergedImages } from './followMergedImages'
import { followMergedPages } from './followMergedPages'
import { listMerged, moveContents } from './joinTwins'
import { makeRoom } from './makeRoom'
import { dayOf, listPagesOfDays, mergeDailyDocs } from './mergeDailyDocs'

export const folderSteps: ArrivalSteps = {
  inGroups: parentsFirst,
  findSame: findSameFolders,
  beforeStoring: moveContents,
}

export const pageSteps: ArrivalSteps = {
  // They free their file names, and do not take part in merging a day.
  deletesFirst: true,
  // Pages that are known here come before new ones, which may have got their former names.
  inGroups: (rows, known) => partition(rows, ({ id }) => known.has(id)).filter(({ length }) => length > 0),
  findSame: findSamePages,
  makeRoom,
  listOfDays: listPagesOfDays,
  async joinDays(pull, arrivals) {
    const days = arrivals.flatMap(({ record }) => dayOf(record) || [])
    const isTwice = new Set(days).size < days.length
    mergeDailyDocs(arrivals, isTwice ? [...(await readDayTemplates(pull)), pull.dayTemplate ?? ''] : [])
  },
  async beforeStoring(pull, arrivals) {
    const mergedInto = listMerged(arrivals)
    await moveAttachments(pull, mergedInto)
    await showMergedImages(pull, arrivals)
    // Before the window hears that they are gone: somebody may have one of them open.
    if (mergedInto.size > 0) pull.context.emit('store', 'dispatch:document/setMerged', [...mergedInto])
  },
}

export const imageSteps: ArrivalSteps = {
  findSame: findSameImages,
  settle: chooseBytes,
  beforeStoring: followMergedPages,
  afterStoring: followMergedImages,
}

export const versionSteps: ArrivalSteps = { beforeStoring: followMergedPages }

/**
 * Puts each parent before the folders in it, since their paths are made from its own. Where folders lie in each other,
 * one of them has to begin. Moved folders are stored one by one, for the same reason.
 */
function* parentsFirst(rows: SyncedRecord[], known: ReadonlyMap<string, unknown>): Generator<SyncedRecord[]> {
  for (let waiting = rows; waiting.length > 0;) {
    const ids = new Set<unknown>(idsOf(waiting))
    const free = waiting.filter(row => !ids.has(row['parentId']))
    const next = new Set(free.length > 0 ? free : waiting.slice(0, 1))
    yield* [...next].some(({ id }) => known.has(id)) ? chunk([...next], 1) : [[...next]]
    waiting = waiting.filter(row => !next.has(row))
  }
}
