import { inject } from 'vue'
import { taskDateChoices } from '@/entities/task/taskDateChoices'
import { useServices } from '@/services'
import type { Task } from '@/shared/records'
import { TabInjectionKeys } from '@/shell/tabs/injectionKeys'
import { useTasksStore } from '@/store'
import type { TrackingAction, TrackingActionSource } from '@/tracking'
import { windowPlaces } from '@/ui/namedScreens'

/** The list in which a task is shown. */
export interface TaskPlace {
  /** The list of what is due on the day of a My Day tab. */
  agenda?: boolean
  /** The list of what is overdue. */
  reviewPanel?: boolean
  /** A ticked task stays for a moment, so that its row does not leave at once. */
  delay?: boolean
  source?: TrackingActionSource | null
}

/** What can be done with a task outside its page, by pointer in its row and by the keys of its list. */
export function useTaskActions(place: TaskPlace) {
  const { dropdown, entities, modalStack, tracking, utils } = useServices()
  const updateTabData = inject(TabInjectionKeys.UPDATE_TAB_DATA, () => {})
  const service = entities.task
  const { agenda = false, reviewPanel = false, delay = false } = place
  const source = place.source ?? (reviewPanel ? 'Overdue' : agenda ? 'Agenda' : undefined)
  const options = { origin: reviewPanel ? 'review' : agenda ? 'agenda' : 'unknown' }

  const track = (action: TrackingAction) => tracking.trackEventV2('Task', { action, source })
  const dateChoices = ({ id }: Task) => taskDateChoices(service, { current: () => service.byId(id), options, track })

  function tick(task: Task): void {
    if (!useTasksStore().isTicked(task)) track('Complete')
    void service.onCompletedToggle(task, delay)
  }

  /** Ticking a repeating task, and not one of its days, would end them all. So that is asked first. */
  function toggle(task: Task): void {
    if (!task.rrule || task.recurrentId || useTasksStore().isTicked(task)) return tick(task)
    const component = () => import('@/editor/tasks/FinishSeriesModal.vue')
    void modalStack.show({ component, on: { accept: () => tick(task) } })
  }

  /**
   * The dates of a single day of a repeating task follow the rule of that task. So this leads to the place where the
   * task is written.
   */
  function showDates(task: Task, anchor: HTMLElement, onToggle: (isOpen: boolean) => void): void {
    if (utils.isMobile) return
    if (task.recurrentId) return void service.openRecurrentParent(task)

    onToggle(true)
    if (agenda) updateTabData({ taskData: { id: task.id, draft: true, timed: true } })
    dropdown.show({
      component: windowPlaces.taskDatePicker,
      name: 'task-date-picker',
      parent: anchor,
      retainFocus: true,
      bind: { taskId: task.id, agenda, allowClear: Boolean(task.start), allowTimePick: !reviewPanel },
      on: dateChoices(task),
      onClose: () => {
        if (agenda) updateTabData({ taskData: {} })
        onToggle(false)
      },
    })
  }

  return {
    setToday: (task: Task) => dateChoices(task).today(),
    setTomorrow: (task: Task) => dateChoices(task).tomorrow(),
    setNextWeek: (task: Task) => dateChoices(task)['next-week'](),
    show: (task: Task) => void service.showInContext(task, source),
    toggle,
    showDates,
  }
}
