import { partition } from 'lodash-es'
import { mergeDays } from '@/shared/pageHtml/merge/mergeDays'
import { templateOfDay } from '@/shared/pageHtml/templateDates'
import { TOLD_TO_ALL } from '@/shared/records'
import { createTurns } from '@/shared/timing'
import { isFromFile } from '../base/byBirth'
import { completeSettings } from '../base/settings'
import type { WorkerContext } from '../context'

interface Place {
  context: WorkerContext
  vaultId: string
}

const inTurn = createTurns()

/**
 * Somebody can write in My Day before the import has read the file of that day, or before the window knows its page. Then
 * there is a second page, which that of the file takes in. Between devices the cloud does that.
 */
export function joinBegunDays({ context, vaultId }: Place, days: readonly string[]): Promise<void> {
  return inTurn(async () => {
    const { Documents } = context.$deviceService
    if (days.length === 0 || Documents.vault(vaultId)?.type !== 'local') return
    const stored = await Documents.table(vaultId).listByIndex('dailyDoc', days)
    for (const { id, dailyDoc } of stored.filter(page => !isFromFile(page))) {
      const ofDay = await Documents.listByQuery(vaultId, { dailyDoc: { eq: dailyDoc } })
      const [[page], [begun]] = partition(ofDay, isFromFile)
      if (!page || begun?.id !== id) continue
      const save = (change: { content: string; basedOn: string }) =>
        Documents.save(vaultId, { id: page.id, ...change }, { clientId: TOLD_TO_ALL })
      // What was begun goes last: whoever is writing there keeps the distance to the end (`useMergedDay`).
      const templates = (await readDayTemplates({ context, vaultId })).map(text => templateOfDay(text, dailyDoc!))
      await save({ content: mergeDays(templates, page.content, begun.content), basedOn: page.content })
      await moveAttachments({ context, vaultId }, new Map([[id, page.id]]))
      const [left = begun] = await Documents.writes.delete(vaultId, [id], completeSettings(), TOLD_TO_ALL)
      // Meanwhile somebody has gone on writing there.
      if (left.content !== begun.content) await save({ content: left.content, basedOn: begun.content })
    }
  })
}

/** The template of all days. */
export async function readDayTemplate({ context, vaultId }: Place): Promise<string> {
  const { Documents } = context.$deviceService
  const { myDayTemplateId } = Documents.vault(vaultId)?.preferences ?? {}
  const [template] = myDayTemplateId ? await Documents.listByIds(vaultId, [myDayTemplateId]) : []
  return template?.content ?? ''
}

/** Those of earlier days are versions of the template. */
export async function readDayTemplates({ context, vaultId }: Place): Promise<string[]> {
  const { Documents, Versions } = context.$deviceService
  const { myDayTemplateId: eq } = Documents.vault(vaultId)?.preferences ?? {}
  const versions = eq ? await Versions.listByQuery(vaultId, { entityId: { eq } }) : []
  return [await readDayTemplate({ context, vaultId }), ...versions.map(({ content }) => content.content ?? '')]
}

/** Moves versions and images from the pages in `mergedInto` to the pages that they were merged into. */
export async function moveAttachments({ context, vaultId }: Place, mergedInto: Map<string, string>): Promise<void> {
  const { Versions, Images } = context.$deviceService
  for (const [entityId, mergedIntoId] of mergedInto) {
    for (const table of [Versions, Images]) await table.modify(vaultId, { entityId: mergedIntoId }, { entityId })
  }
}
