import { sortBy } from 'lodash-es'
import { computed, shallowReactive } from 'vue'
import { useTasksStore } from '@/store'
import type { ReviewEntry } from './reviewEntries'

/**
 * The entries of an open list of open tasks. One that is ticked by pointer stays in its place until the list closes, or
 * the next one would slip under the pointer.
 */
export function useSteadyEntries(list: () => ReviewEntry[]) {
  const tasks = useTasksStore()
  const ticked = shallowReactive(new Set<string>())

  const entries = computed<ReviewEntry[]>((before = []) => {
    if (ticked.size === 0) return list()
    const done = [...ticked].flatMap(id => {
      const task = tasks.byId(id)
      return task?.completed ? { id, type: 'task' as const, data: task } : []
    })
    const places = new Map(before.map(({ id }, place) => [id, place]))
    return sortBy([...list(), ...done], ({ id }) => places.get(id))
  })

  return { entries, keep: (id: string) => void ticked.add(id) }
}
