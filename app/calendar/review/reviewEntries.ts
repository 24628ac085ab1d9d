import type { Document, Task } from '@/shared/records'
import { useDocumentStore, useTasksStore } from '@/store'

/** "review" is what should have been done before today, "agenda" what is to be done on a day. */
export type ReviewType = 'review' | 'agenda'
export type ReviewEntry = { id: string; type: 'page'; data: Document } | { id: string; type: 'task'; data: Task }

/** How the lists are called in usage events. */
export const reviewSources = { review: 'Overdue', agenda: 'Agenda' } as const

/** Lists the pages first, and then the tasks. */
export function listReviewEntries(type: ReviewType, moment: Date): ReviewEntry[] {
  const pages = useDocumentStore()[type](moment)
  const tasks = useTasksStore()[type](moment)
  return [
    ...pages.map(page => ({ id: page.id, type: 'page' as const, data: page })),
    ...tasks.map(task => ({ id: task.id, type: 'task' as const, data: task })),
  ]
}
