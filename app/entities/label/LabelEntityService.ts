import { labelSlug, labelWithHash } from '@/shared/labels'
import { useDocumentStore, useLabelStore, type LabelChange, type LabelKind } from '@/store'
import type { AppServices } from '@/services'
import { whenAllPagesAreHere } from '../whenAllPagesAreHere'

export interface LabelDifference {
  id: string
  oldLabels: readonly string[]
  newLabels: readonly string[]
}

/** Labels are no records: they are read from the pages, and renaming one rewrites the pages that carry it. */
export class LabelEntityService {
  constructor(private readonly context: AppServices) {}

  list(): readonly string[] {
    return useLabelStore().list
  }

  updateEntity(id: string, oldLabels: readonly string[], newLabels: readonly string[], kind: LabelKind): void {
    const { toAdd, toRemove } = this.computeDiff(oldLabels, newLabels)
    this.addLabels(id, toAdd, kind)
    this.removeLabels(id, toRemove, kind)
  }

  updateEntityBatch(differences: readonly LabelDifference[], kind: LabelKind): void {
    const changes = differences.map(({ id, oldLabels, newLabels }) => ({
      id,
      ...this.computeDiff(oldLabels, newLabels),
    }))
    const additions = changes.filter(({ toAdd }) => toAdd.length).map(({ id, toAdd }) => ({ id, labels: toAdd }))
    const removals = changes
      .filter(({ toRemove }) => toRemove.length)
      .map(({ id, toRemove }) => ({ id, labels: toRemove }))
    if (additions.length) this.addLabelsBatch(additions, kind)
    if (removals.length) this.removeLabelsBatch(removals, kind)
  }

  addLabels(id: string, labels: string[], kind: LabelKind): void {
    if (labels.length) useLabelStore().updateLabelsMap({ id, labels, type: kind })
  }

  addLabelsBatch(toProcess: LabelChange[], kind: LabelKind): void {
    useLabelStore().updateLabelsMapBatch({ toProcess, type: kind })
  }

  removeLabels(id: string, labels: string[], kind: LabelKind): void {
    if (labels.length) useLabelStore().removeLabelsMap({ id, labels, type: kind })
  }

  removeLabelsBatch(toProcess: LabelChange[], kind: LabelKind): void {
    useLabelStore().removeLabelsMapBatch({ toProcess, type: kind })
  }

  computeDiff(oldLabels: readonly string[], newLabels: readonly string[]): { toAdd: string[]; toRemove: string[] } {
    return {
      toAdd: newLabels.filter(label => !oldLabels.includes(label)),
      toRemove: oldLabels.filter(label => !newLabels.includes(label)),
    }
  }

  /** The name may come with or without its "#". */
  exists(name: string): boolean {
    return useLabelStore().exists(labelWithHash(name))
  }

  normalize(name: string): string {
    return labelSlug(name)
  }

  /**
   * Gives a label another name in every page that carries it, or takes it out if there is no new name. Archived pages
   * are looked through as well: their labels are listed nowhere, and the old name would come back with the page.
   */
  async merge(label: string, newLabel?: string | null): Promise<void> {
    const { entities, tracking } = this.context
    // A page whose labels are not read yet would keep the old name.
    await whenAllPagesAreHere(this.context)
    const archived = useDocumentStore().archivedDocuments.filter(page =>
      entities.page.contentForFilters(page).labels?.includes(label),
    )
    const pageIds = new Set([...(useLabelStore().labelsMap.get(label)?.pages ?? []), ...archived.map(({ id }) => id)])
    tracking.trackEventV2('Settings', { action: newLabel ? 'Rename Label' : 'Delete Label' })
    if (newLabel) entities.view.renameLabel(label, newLabel)
    const known = [...pageIds].filter(pageId => entities.page.byId(pageId))
    await Promise.all(known.map(pageId => entities.page.updateLabel(pageId, label, newLabel)))
  }

  delete(label: string): Promise<void> {
    return this.merge(label)
  }
}
