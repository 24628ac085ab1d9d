import { inject } from 'vue'
import { useServices } from '@/services'
import type { Task } from '@/shared/records'
import { contentOf } from '@/ui/namedScreens'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { useTasksStore } from '@/store'
import type { TrackingAction } from '@/tracking'
import type { Times } from '../dates/timesFromStart'
import { reviewSources, type ReviewType } from './reviewEntries'

/** What can be done with a task in the lists of a day. */
export function useTaskActions(type: ReviewType) {
  const { dropdown, entities, tracking } = useServices()
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA, () => {})
  const service = entities.task
  const source = reviewSources[type]
  const origin = { origin: type }

  function tracked(action: TrackingAction, change: () => unknown): void {
    tracking.trackEventV2('Task', { action, source })
    void change()
  }

  const setToday = (task: Task) => tracked('Set Today', () => service.setToday(task, origin))
  const setTomorrow = (task: Task) => tracked('Set Tomorrow', () => service.setTomorrow(task, origin))
  const setNextWeek = (task: Task) => tracked('Set Next Week', () => service.setNextWeek(task, origin))
  const show = (task: Task) => void service.showInContext(task, source)

  function toggle(task: Task): void {
    const completes = !useTasksStore().isTicked(task)
    void service.onCompletedToggle(task, true)
    if (completes) tracking.trackEventV2('Task', { action: 'Complete', source })
  }

  /** One day of a repeating task follows the rule of its task, which is changed where that is written. */
  function showDates(task: Task, anchor: HTMLElement, onClose: () => void): void {
    const component = contentOf('taskDatePicker')
    if (task.recurrentId) return void service.openRecurrentParent(task)
    if (!component) return

    const isAgenda = type === 'agenda'
    if (isAgenda) updateTabData({ taskData: { id: task.id, draft: true, timed: true } })
    dropdown.show({
      component,
      name: 'task-date-picker',
      parent: anchor,
      retainFocus: true,
      bind: { taskId: task.id, agenda: isAgenda, allowClear: Boolean(task.start), allowTimePick: isAgenda },
      on: dateChoices(task),
      onClose: () => {
        if (isAgenda) updateTabData({ taskData: {} })
        onClose()
      },
    })
  }

  function dateChoices({ id }: Task) {
    /** The menu stays open after some choices, and the next one begins with their result. */
    const change = (action: TrackingAction, apply: (task: Task) => unknown) => {
      const task = service.byId(id)
      if (task) tracked(action, () => apply(task))
    }
    return {
      today: () => change('Set Today', task => service.setToday(task, origin)),
      tomorrow: () => change('Set Tomorrow', task => service.setTomorrow(task, origin)),
      'next-week': () => change('Set Next Week', task => service.setNextWeek(task, origin)),
      select: (day: Date) => change('Set Date', task => service.setDate(task, day, origin)),
      'pick-time': (times: Times) => change('Set Time', task => service.setTime(task, times, origin)),
      'clear-time': () => change('Clear Time', task => service.clearTime(task, origin)),
      recurrence: (rule: string | null) => change('Set Recurrence', task => service.setRecurrence(task, rule)),
      clear: () => change('Clear Date', task => service.clearDate(task, origin)),
    }
  }

  return { setToday, setTomorrow, setNextWeek, show, toggle, showDates }
}
