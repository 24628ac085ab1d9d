import type { AppServices } from '@/services'
import type { Document } from '@/shared/records'
import { useTasksStore } from '../tasks/useTasksStore'

/** A tick that was taken back elsewhere is not on the day's page any more; those that are there are read again. */
export function forgetExceptions(services: AppServices, page: Document | null): void {
  const former = services.entities.page.createRecurringExceptions(page ?? {})
  if (former.length) useTasksStore().mutations.delete(former.map(({ id }) => id))
}
