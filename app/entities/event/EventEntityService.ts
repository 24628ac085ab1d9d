import type { Attendee, CalendarEvent } from '@/shared/records'
import { useEventStore } from '@/store'
import { tellFailure } from '@/store/records/tellFailure'
import { EntityController } from '../EntityController'

type EventChange = Partial<CalendarEvent> & { id: string }

/** Events of the calendars. Those of the vault's own calendar are files as well. */
export class EventEntityService extends EntityController<CalendarEvent> {
  protected override readonly dbTable = 'events'

  protected get store() {
    const events = useEventStore()
    return {
      byId: events.byId,
      list: events.list,
      update: events.update,
      delete: (id: string) => this.remove(id),
    }
  }

  /** The window shows them at once. A failure is told to the person, and answers false. */
  async saveChanges(changes: EventChange[]): Promise<boolean> {
    try {
      await Promise.all(changes.map(change => useEventStore().update(change)))
      return true
    } catch (error) {
      console.error('An event could not be saved', error)
      tellFailure(this.context, 'The event could not be saved.')
      return false
    }
  }

  /** With the changes of its series that the removal of an occurrence needs. */
  async removeWithUndo(events: CalendarEvent[], changes: EventChange[] = []): Promise<void> {
    const restored = [
      ...events.map(event => ({ ...event, filepath: null })),
      ...changes.map(({ id }) => ({ id, recurrence: this.byId(id)?.recurrence })),
    ]
    await Promise.all([this.saveChanges(changes), ...events.map(({ id }) => this.remove(id))])
    const callback = () => void this.saveChanges(restored)
    this.context.utils.showMiscNotification('Event deleted', { actionText: 'Undo', callback })
  }

  async respond(event: CalendarEvent, email: string, responseStatus: Attendee['responseStatus']): Promise<void> {
    const attendees = event.attendees?.map(guest => (guest.email === email ? { ...guest, responseStatus } : guest))
    if (await this.saveChanges([{ id: event.id, attendees }])) this.context.utils.showMiscNotification('Response sent')
  }

  private async remove(id: string): Promise<void> {
    const vaultId = this.byId(id)?.vaultId ?? this.activeVaultId
    if (!vaultId) return
    useEventStore().mutations.delete(id)
    await this.context.workers.database.delete(vaultId, id, this.dbTable, { writeToDevice: true })
  }
}
