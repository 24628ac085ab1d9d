import { defineStore } from 'pinia'
import { computed, shallowReactive } from 'vue'
import { lookup } from '../records/getters'

export type LabelKind = 'pages' | 'tasks'
/** The ids of the pages and tasks that carry a label. */
export type LabelCarriers = Readonly<Record<LabelKind, readonly string[]>>
export interface LabelChange {
  id: string
  labels: readonly string[]
}

/** The labels of the active vault. One that no page and no task carries any more is gone. */
export const useLabelStore = defineStore('label', () => {
  const labelsMap = shallowReactive(new Map<string, LabelCarriers>())

  function updateLabelsMapBatch({ toProcess, type }: { toProcess: readonly LabelChange[]; type: LabelKind }): void {
    for (const [label, ids] of idsByLabel(toProcess)) {
      const carriers = labelsMap.get(label) ?? { pages: [], tasks: [] }
      // A label can be on thousands of pages. They are gone through once, and looked up among the few new ids.
      for (const id of carriers[type]) ids.delete(id)
      labelsMap.set(label, { ...carriers, [type]: carriers[type].concat([...ids]) })
    }
  }

  function removeLabelsMapBatch({ toProcess, type }: { toProcess: readonly LabelChange[]; type: LabelKind }): void {
    for (const [label, ids] of idsByLabel(toProcess)) {
      const carriers = labelsMap.get(label)
      if (!carriers) continue
      const remaining = { ...carriers, [type]: carriers[type].filter(id => !ids.has(id)) }
      if (remaining.pages.length + remaining.tasks.length > 0) labelsMap.set(label, remaining)
      else labelsMap.delete(label)
    }
  }

  function updateLabelsMap({ id, labels, type }: LabelChange & { type: LabelKind }): void {
    updateLabelsMapBatch({ toProcess: [{ id, labels }], type })
  }

  function removeLabelsMap({ id, labels, type }: LabelChange & { type: LabelKind }): void {
    removeLabelsMapBatch({ toProcess: [{ id, labels }], type })
  }

  /** For pages that are about to be read anew. */
  function removeAllPages(): void {
    for (const [label, carriers] of [...labelsMap]) {
      if (carriers.tasks.length > 0) labelsMap.set(label, { ...carriers, pages: [] })
      else labelsMap.delete(label)
    }
  }

  function exists(label: string): boolean {
    return labelsMap.has(label)
  }

  function clear(): void {
    labelsMap.clear()
  }

  return {
    list: computed((): readonly string[] => [...labelsMap.keys()]),
    labelsMap: computed((): ReadonlyMap<string, LabelCarriers> => labelsMap),
    exists: lookup(exists),
    updateLabelsMap,
    updateLabelsMapBatch,
    removeLabelsMap,
    removeLabelsMapBatch,
    removeAllPages,
    clear,
  }
})

/** Groups the changes by label, so that each label is changed once for a whole batch. */
function idsByLabel(changes: readonly LabelChange[]): Map<string, Set<string>> {
  const ids = new Map<string, Set<string>>()
  for (const { id, labels } of changes) {
    for (const label of labels) ids.set(label, (ids.get(label) ?? new Set()).add(id))
  }
  return ids
}
