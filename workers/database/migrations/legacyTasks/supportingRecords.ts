import { FolderType } from '@/shared/constants'
import { toDailyDocTitle } from '@/shared/dates'
import type { Folder, StoredDocument } from '@/shared/records'
import { descriptionToPageContent } from './descriptions'
import type { LegacyRecord } from './LegacyRecord'
import { uuidFromMd5 } from './uuidFromMd5'

const now = () => new Date().toISOString()

/** "Tasks", and in it the folder of the pages that were descriptions. */
export function createFolders(vaultId: string): { tasks: Folder; descriptions: Folder } {
  const common = { type: FolderType.FOLDER, view: 'cards', vaultId, createdAt: now(), updatedAt: now() }
  const tasks = { ...common, id: uuidFromMd5(`Tasks${vaultId}`), name: 'Tasks', order: -10_000, parentId: null }
  const id = uuidFromMd5(`Task Descriptions${vaultId}`)
  return { tasks, descriptions: { ...common, id, name: 'Task Descriptions', order: 500, parentId: tasks.id } }
}

export function createInbox(vaultId: string, projectId: string, content: string): StoredDocument {
  const id = uuidFromMd5(`Inbox${vaultId}`)
  return { id, title: 'Inbox', projectId, order: 0, vaultId, content, createdAt: now(), updatedAt: now() }
}

export function createDescriptionPage(vaultId: string, projectId: string, record: LegacyRecord): StoredDocument {
  const untitled = record.type === 'task' ? 'Untitled Task' : 'Untitled Event'
  return {
    id: uuidFromMd5(record.id),
    title: record.text || record.summary || untitled,
    content: descriptionToPageContent(record),
    projectId,
    vaultId,
    createdAt: String(record.createdAt ?? now()),
    updatedAt: String(record.updatedAt ?? now()),
  }
}

export function newDailyPage(vaultId: string, dayKey: string): StoredDocument {
  return {
    id: crypto.randomUUID(),
    dailyDoc: dayKey,
    title: toDailyDocTitle(dayKey),
    content: '<p></p>',
    vaultId,
    createdAt: now(),
    updatedAt: now(),
  }
}
