import { defineStore } from 'pinia'
import { computed } from 'vue'
import { lookup } from '../records/getters'

export type LabelKind = 'pages' | 'tasks'
/** The ids of the pages and tasks that carry a label. */
export type LabelCarriers = Readonly<Record<LabelKind, readonly string[]>>
export interface LabelChange {
  id: string
  labels: string[]
}

/** The labels of the active vault, as its pages and tasks carry them. */
export const useLabelStore = defineStore('label', () => {
  const pending = (..._: unknown[]): never => {
    throw new Error('The labels are not there yet')
  }

  const exists = (label: string): boolean => pending(label)
  const updateLabelsMap = (change: LabelChange & { type: LabelKind }): void => pending(change)
  const updateLabelsMapBatch = (change: { toProcess: LabelChange[]; type: LabelKind }): void => pending(change)
  const removeLabelsMap = (change: LabelChange & { type: LabelKind }): void => pending(change)
  const removeLabelsMapBatch = (change: { toProcess: LabelChange[]; type: LabelKind }): void => pending(change)
  const clear = (): void => pending()

  return {
    list: computed((): readonly string[] => pending()),
    labelsMap: computed((): ReadonlyMap<string, LabelCarriers> => pending()),
    exists: lookup(exists),
    updateLabelsMap,
    updateLabelsMapBatch,
    removeLabelsMap,
    removeLabelsMapBatch,
    clear,
  }
})
