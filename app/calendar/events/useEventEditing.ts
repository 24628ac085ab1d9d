import { computed, onBeforeUnmount, ref, shallowRef, type Component } from 'vue'
import { isOfGoogle } from '@/entities/event/googleChanges'
import { useServices } from '@/services'
import { validEmail } from '@/shared/cloud'
import { isRecurringEvent } from '@/shared/dates'
import type { CalendarEvent } from '@/shared/records'
import { useEventStore } from '@/store'
import { registerDraft } from '@/ui/drafts'
import type { CloseModal } from '@/ui/modal/modalKey'
import { namedModals } from '@/ui/namedScreens'
import DeleteEventModal from './DeleteEventModal.vue'
import DiscardEventModal from './DiscardEventModal.vue'
import { editEvent, withoutOccurrence, type Scope } from './editEvent'
import { changesOf, momentOfLastDay, toDraft, type EventDraft } from './EventDraft'
import { ruleForWholeDays, ruleFromStart } from './repetition'

/** What a form holds. It can outlive the form. */
export type EventTyping = ReturnType<typeof beginTyping>

function beginTyping(before: EventDraft) {
  return { before, draft: shallowRef(before), isRuleChosen: ref(false), chosenScope: ref<Scope>('one') }
}

/**
 * The form of one event. However the form closes, what was typed is saved, unless the person cancels. Google tells the
 * guests of a change, so there the person has to save it themselves, and is asked.
 */
export function useEventEditing(event: CalendarEvent, typed?: EventTyping) {
  const { entities, modalStack, utils } = useServices()
  const events = useEventStore()
  const seriesOf = () => repeating(event.velnorRecurringId ? events.byId(event.velnorRecurringId) : null)
  const isNew = !events.byId(event.id)
  const typing = typed ?? beginTyping(toDraft(event, seriesOf()))
  const { before, draft, isRuleChosen, chosenScope } = typing
  /** A new rule always concerns the whole series. */
  const scope = computed(() => (isRuleChosen.value ? 'all' : chosenScope.value))
  /** While a change is on its way, its outcome. */
  let isDone: boolean | Promise<boolean> = false

  function change(fields: Partial<EventDraft>): void {
    const { rule } = draft.value
    if ('rule' in fields) isRuleChosen.value = true
    const follows = rule && {
      ...(fields.start && { rule: ruleFromStart({ ...draft.value, rule }, fields.start) }),
      ...(fields.allDay !== undefined && { rule: ruleForWholeDays(rule, fields.allDay) }),
    }
    draft.value = { ...draft.value, end: endFor(fields.allDay), ...follows, ...fields }
  }

  /** Whoever ticks "All Day" and then unticks it has the former end again. */
  function endFor(allDay?: boolean): Date {
    const { end } = draft.value
    if (allDay) return momentOfLastDay(draft.value)
    return allDay === false && +end === +momentOfLastDay(before) ? before.end : end
  }

  /** Answers false when the form has to stay, with what was typed. */
  async function save(): Promise<boolean> {
    if (isDone) return false
    if (!isNew && !isChanged()) return true
    const changes = changesOf(draft.value, before)
    const withoutAddress = isAtGoogle() && changes.guests?.invited?.find(({ email }) => !validEmail(email))
    if (withoutAddress) {
      utils.showErrorNotification(`“${withoutAddress.email}” has no e-mail address`, {
        description: 'Google invites guests by e-mail.',
      })
      return false
    }
    const series = seriesOf()
    const rule = draft.value.rule === before.rule ? undefined : draft.value.rule
    // Days of the series that were changed by themselves. Google moves them along with the series. Without a move it
    // leaves them as they are, and a guest of all events would be missing there.
    const exceptions = exceptionsOf(series).filter(
      ({ status }) => !isOfGoogle(event) || (status !== 'cancelled' && !changes.start),
    )
    // The series is to stop repeating, and the person is looking at a day that was changed by itself. That one is an
    // event already, so it stays and the series goes.
    const isLast = rule === null && !isOfGoogle(event) && exceptions.some(({ id }) => id === event.id)
    const edited = isLast
      ? [{ id: event.id, ...changes, recurrence: null }]
      : editEvent({ event, series, exceptions, scope: scope.value, changes, rule })
    isDone = entities.event.saveChanges(isNew ? [{ ...event, summary: 'Untitled', ...edited[0] }] : edited)
    isDone = await isDone
    if (isDone && isLast && series) await entities.event.delete(series.id)
    return isDone
  }

  async function remove(): Promise<boolean> {
    const series = seriesOf()
    const whole = series && scope.value === 'one' ? null : (series ?? event)
    if (isOfGoogle(event) && !(await isConfirmed(DeleteEventModal, { event: whole ?? event }))) return false
    isDone = true
    if (isOfGoogle(event)) isDone = await entities.event.removeAtGoogle(whole ?? event)
    else if (whole) void entities.event.removeWithUndo([whole, ...exceptionsOf(whole)])
    else if (series)
      void entities.event.removeWithUndo(event.status === 'new' ? [] : [event], [withoutOccurrence(series, event)])
    return isDone
  }

  const exceptionsOf = (series: CalendarEvent | null) => {
    const id = repeating(series)?.id
    return id ? events.byParentId(id) : []
  }
  const isChanged = () => Object.keys(changesOf(draft.value, before)).length > 0 || draft.value.rule !== before.rule
  const isAtGoogle = () => Boolean(draft.value.calendar.integrationId)

  async function isConfirmed(component: Component, bind: Record<string, unknown>): Promise<boolean> {
    let isAccepted = false
    const accept = (close: CloseModal) => {
      isAccepted = true
      void close()
    }
    await modalStack.show({ component, bind, on: { accept } })
    return isAccepted
  }

  /** If something was typed and is not saved, the person is asked first. */
  async function cancelSafely(): Promise<boolean> {
    return (isDone = (await isDone) || !isChanged() || (await isConfirmed(DiscardEventModal, { isNew })))
  }

  const removeDraft = registerDraft(() => !isDone && isChanged())
  onBeforeUnmount(async () => {
    if (isChanged() && !isAtGoogle()) void save()
    const isLeft = await cancelSafely()
    removeDraft()
    if (!isLeft) void modalStack.show({ component: namedModals.EventModal, bind: { event, typing }, givesWay: true })
  })

  return {
    draft,
    isNew,
    isOccurrence: seriesOf() !== null,
    isRuleChosen,
    scope,
    chooseScope: (chosen: Scope) => void (chosenScope.value = chosen),
    change,
    save,
    remove,
    cancel: () => (isDone = true),
    cancelSafely,
  }
}

/**
 * The series, or null if it no longer repeats. Days of it that were changed by themselves are then events of their own.
 */
function repeating(series: CalendarEvent | null): CalendarEvent | null {
  return series && isRecurringEvent(series) ? series : null
}
