import { useServices } from '@/services'
import type { Task } from '@/shared/records'
import { useTasksStore } from '@/store'
import type { TrackingActionSource } from '@/tracking'

/** Ticks a task under its page. The tick on a repeating one would end all its days, so that is asked first. */
export function useTaskTick(source?: TrackingActionSource | null): (task: Task) => void {
  const { entities, modalStack, tracking } = useServices()

  function toggle(task: Task): void {
    if (!useTasksStore().isTicked(task)) tracking.trackEventV2('Task', { action: 'Complete', source })
    void entities.task.onCompletedToggle(task, true)
  }

  return task => {
    if (!task.rrule || useTasksStore().isTicked(task)) return toggle(task)
    void modalStack.show({
      component: () => import('@/editor/tasks/FinishSeriesModal.vue'),
      on: { accept: () => toggle(task) },
    })
  }
}
