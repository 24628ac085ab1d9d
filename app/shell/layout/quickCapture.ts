import { dailyDocTitleFromDate, toDayKey } from '@/shared/dates'
import { createTurns } from '@/shared/timing'
import { useDocumentStore, useVaultStore, type NewPage } from '@/store'
import type { CapturedPage } from '../../../bridge/HostEvents'

const EMPTY_PAGE = '<p></p>'

const inTurn = createTurns()

/** Adds a line to today's page. A second one waits, or it would be written over the first. */
export function appendToToday(text: string): Promise<void> {
  return inTurn(() => append(text))
}

async function append(text: string): Promise<void> {
  const documents = useDocumentStore()
  await documents.whenRead()
  const now = new Date()
  const dailyDoc = toDayKey(now)
  documents.dailyDoc({ dailyDoc, title: dailyDocTitleFromDate(now) })
  // What was typed on that page a moment ago belongs before the captured line.
  void documents.flush(documents.byDailyDoc(dailyDoc)?.id)
  const page = documents.byDailyDoc(dailyDoc)
  if (!page) throw new Error(`The page of ${dailyDoc} could not be made for a captured line`)

  const former = await documents.textOf(page.id)
  if (former === null) throw new Error(`The page of ${dailyDoc} could not be read for a captured line`)
  const content = former === '' || former === EMPTY_PAGE ? text : former + text
  await documents.update({ ...page, content, updateId: crypto.randomUUID() })
  await documents.flush(page.id)
}

/** The window may be opening just now, and not have a vault yet for the page. */
export async function createCapturedPage({ title, content }: CapturedPage): Promise<void> {
  const documents = useDocumentStore()
  await documents.whenRead()
  const now = new Date().toISOString()
  const page: NewPage = {
    id: crypto.randomUUID(),
    vaultId: useVaultStore().activeVaultId ?? '',
    title: title ?? '',
    content,
    projectId: null,
    sharingUuid: null,
    status: 'new',
    updatedAt: now,
    createdAt: now,
  }
  await documents.new(page)
  await documents.update(page)
}
