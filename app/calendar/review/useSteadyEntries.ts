import { difference } from 'lodash-es'
import { computed, type ComputedRef } from 'vue'
import { useTasksStore } from '@/store'
import type { ReviewEntry } from './reviewEntries'

/**
 * The entries of a list of open tasks, each in its place while the list is open, or `isHeld`. What is done stays, or the
 * next one would slip under the pointer. What is moved or deleted goes, and finds its place again when that is undone.
 * What is new comes behind the entry that it follows in the list.
 */
export function useSteadyEntries(list: () => ReviewEntry[], isHeld = () => true): ComputedRef<ReviewEntry[]> {
  const tasks = useTasksStore()
  const open = computed(() => new Map(list().map(entry => [entry.id, entry])))
  const places = computed<string[]>((before = []) => {
    const ids = [...open.value.keys()]
    if (!isHeld()) return ids
    const held = [...before]
    for (const id of difference(ids, before)) held.splice(held.indexOf(ids[ids.indexOf(id) - 1]!) + 1, 0, id)
    return held
  })

  function doneEntry(id: string): ReviewEntry | [] {
    const task = tasks.byId(id)
    return task?.completed ? { id, type: 'task', data: task } : []
  }
  return computed(() => places.value.flatMap(id => open.value.get(id) ?? doneEntry(id)))
}
