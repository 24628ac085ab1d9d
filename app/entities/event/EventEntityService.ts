import { difference } from 'lodash-es'
import { joinGuests, type GuestChanges } from '@/shared/integrations'
import type { Attendee, CalendarEvent } from '@/shared/records'
import { useEventStore } from '@/store'
import { keepTextFromUndo } from '@/ui/focus/undoInOwnField'
import { EntityController } from '../EntityController'
import { deleteAtGoogle, GoogleSilence, isOfGoogle, NoConnection, saveAtGoogle } from './googleChanges'

/** Guests are changed one by one. `attendees` count only for an event that is not stored. */
export type EventChange = Partial<CalendarEvent> & { id: string; guests?: GuestChanges }

/** Events of the calendars. Those of the vault's own calendar are files as well. */
export class EventEntityService extends EntityController<CalendarEvent> {
  protected override readonly dbTable = 'events'

  protected get store() {
    return useEventStore()
  }

  /** Saves changes of events. If that fails, the person is told and the answer is false. */
  saveChanges(changes: EventChange[]): Promise<boolean> {
    return this.orTell('The event could not be saved', Promise.all(changes.map(change => this.saveChange(change))))
  }

  /** Deletes an event, or a single occurrence, in Google's calendar. */
  removeAtGoogle(event: CalendarEvent): Promise<boolean> {
    return this.orTell('The event could not be deleted', deleteAtGoogle(this.context, event))
  }

  /** Deletes events and offers to undo it. For a single occurrence, `changes` take it out of its series. */
  async removeWithUndo(events: CalendarEvent[], changes: EventChange[] = []): Promise<void> {
    const restored = events.map(event => ({ ...event, filepath: null }))
    const added = changes.map(({ id, recurrence }) => ({ id, lines: difference(recurrence, this.linesOf(id)) }))
    await Promise.all([this.saveChanges(changes), ...events.map(({ id }) => this.delete(id))])
    // Other days may have been taken out since, or the rule changed.
    const withoutAdded = () => added.map(({ id, lines }) => ({ id, recurrence: difference(this.linesOf(id), lines) }))
    const callback = () => void this.saveChanges([...restored, ...withoutAdded()])
    this.context.utils.showMiscNotification('Event deleted', { actionText: 'Undo', action: 'redirect', callback })
  }

  /** To a series that has no answer yet, "Going" and "Maybe" are for all its days. */
  async respond(event: CalendarEvent, email: string, responseStatus: Attendee['responseStatus']): Promise<void> {
    const isForAll = event.status === 'new' && responseStatus !== 'declined'
    const series = isForAll ? this.byId(event.velnorRecurringId ?? '') : null
    const isOpen = series?.attendees?.some(guest => guest.email === email && guest.responseStatus === 'needsAction')
    const { id, attendees } = (isOpen && series) || event
    const answer = { id, attendees, guests: { answered: { email, responseStatus } } }
    const isSent = await this.orTell('Your response could not be sent', this.saveChange(answer))
    if (isSent) this.context.utils.showMiscNotification('Response sent')
  }

  private linesOf(eventId: string): string[] {
    return this.byId(eventId)?.recurrence ?? []
  }

  private saveChange({ guests, ...change }: EventChange): Promise<void> {
    const known = this.byId(change.id)
    if (known && isOfGoogle(known)) return saveAtGoogle(this.context, known, change, guests)
    const whole = guests ? { ...change, attendees: joinGuests((known ?? change).attendees, guests) } : change
    return isOfGoogle(whole) ? saveAtGoogle(this.context, null, whole) : useEventStore().update(whole)
  }

  /** All that the person does with an event passes here. */
  private async orTell(displayText: string, work: Promise<unknown>): Promise<boolean> {
    keepTextFromUndo()
    try {
      await work
      return true
    } catch (error) {
      console.error(displayText, error)
      const { utils } = this.context
      if (error instanceof GoogleSilence)
        utils.showErrorNotification('Google Calendar has not answered yet', {
          description: 'The next update shows whether it has taken the change.',
        })
      else if (error instanceof NoConnection)
        utils.showErrorNotification(displayText, { description: 'Google Calendar needs a connection for this.' })
      else utils.showErrorNotification(displayText)
      return false
    }
  }
}
