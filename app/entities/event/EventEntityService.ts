import type { CalendarEvent } from '@/shared/records'
import { useEventStore } from '@/store'
import { EntityController } from '../EntityController'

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

  private async remove(id: string): Promise<void> {
    const vaultId = this.byId(id)?.vaultId ?? this.activeVaultId
    if (!vaultId) return
    useEventStore().mutations.delete(id)
    await this.context.workers.database.delete(vaultId, id, this.dbTable, { writeToDevice: true })
  }
}
