import type { StoredEvent, StoredTask } from '@/shared/records'

/** A task or an event of the vault's own calendar from the time when both were records beside the pages. */
export type LegacyRecord = Partial<Omit<StoredTask, 'type' | 'status'>> &
  Partial<Pick<StoredEvent, 'summary' | 'description' | 'recurrence'>> & { id: string; type?: 'task' | 'event' }
