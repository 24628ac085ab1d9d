import { computed, onBeforeUnmount, ref, shallowRef } from 'vue'
import { isOfGoogle } from '@/entities/event/googleChanges'
import { useServices } from '@/services'
import { isRecurringEvent } from '@/shared/dates'
import type { CalendarEvent } from '@/shared/records'
import { useEventStore } from '@/store'
import { registerDraft } from '@/ui/drafts'
import { editEvent, withoutOccurrence, type Scope } from './editEvent'
import { changesOf, momentOfLastDay, toDraft, type EventDraft } from './EventDraft'
import { ruleForWholeDays, ruleFromStart } from './repetition'

/** The form of one event. However the form closes, what was typed is saved, unless the person cancels. */
export function useEventEditing(event: CalendarEvent) {
  const { entities } = useServices()
  const events = useEventStore()
  const seriesOf = () => repeating(event.velnorRecurringId ? events.byId(event.velnorRecurringId) : null)
  const isNew = !events.byId(event.id)
  const before = toDraft(event, seriesOf())
  const draft = shallowRef(before)
  const isRuleChosen = ref(false)
  const chosenScope = ref<Scope>('one')
  /** A new rule always concerns the whole series. */
  const scope = computed(() => (isRuleChosen.value ? 'all' : chosenScope.value))
  let isDone = false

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
    isDone = true
    const series = seriesOf()
    const changes = changesOf(draft.value, before)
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
    isDone = await entities.event.saveChanges(isNew ? [{ ...event, summary: 'Untitled', ...edited[0] }] : edited)
    if (isDone && isLast && series) await entities.event.delete(series.id)
    return isDone
  }

  async function remove(): Promise<boolean> {
    isDone = true
    const series = seriesOf()
    const whole = series && scope.value === 'one' ? null : (series ?? event)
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
  const removeDraft = registerDraft(() => !isDone && isChanged())
  onBeforeUnmount(() => {
    removeDraft()
    // Google tells the guests of a change, so there the person has to save it themselves.
    if (isChanged() && !draft.value.calendar.integrationId) void save()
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
    isChanged,
    cancel: () => (isDone = true),
  }
}

/**
 * The series, or null if it no longer repeats. Days of it that were changed by themselves are then events of their own.
 */
function repeating(series: CalendarEvent | null): CalendarEvent | null {
  return series && isRecurringEvent(series) ? series : null
}
