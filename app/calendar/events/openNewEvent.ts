/*
 * Prepares an event of one hour from the given start and hands it to the event dialog.
 */
import { addHours } from 'date-fns'
import type { AppServices } from '@/services'
import { createTaskDateObject } from '@/shared/dates'
import { openEventModal } from '@/shell/openEventModal'
import { useVaultSettingsStore, useVaultStore } from '@/store'
import { makeOne } from '@/ui/focus/makeOne'
import { createDefaultEvent } from './createDefaultEvent'

/** An hour in the vault's own calendar. It is stored when the person saves it. */
export function openNewEvent(start: Date, modalStack: AppServices['modalStack']): void {
  const vaultId = useVaultStore().activeVaultId
  // Without an active vault there is nothing to put the event in, so no dialog opens.
  if (!vaultId) return
  const event = createDefaultEvent(vaultId, useVaultSettingsStore().defaultCalendar.id, false)
  const times = { start: createTaskDateObject(null, start), end: createTaskDateObject(null, addHours(start, 1)) }
  // The times come last, so they replace those of the default event.
  void makeOne(() => openEventModal({ ...event, ...times }, modalStack))
}
