import { shallowReactive, shallowRef, triggerRef } from 'vue'

/** Which page holds which task. An archived page keeps its tasks here. */
export class TaskPages {
  /** By task id: the id of its page. */
  private readonly holders = new Map<string, string>()
  readonly pageOf = shallowReactive(this.holders)
  private readonly tasksOf = new Map<string, Set<string>>()
  private readonly change = shallowRef<undefined>()

  add(taskIds: readonly string[], pageId: string): void {
    this.remove(taskIds)
    for (const taskId of taskIds) this.pageOf.set(taskId, pageId)
    this.tasksOf.set(pageId, new Set([...(this.tasksOf.get(pageId) ?? []), ...taskIds]))
    triggerRef(this.change)
  }

  /** A task that another page took over meanwhile stays with that page. */
  remove(taskIds: readonly string[], pageId?: string): void {
    for (const taskId of taskIds) {
      const holder = this.holders.get(taskId)
      if (!holder || (pageId && holder !== pageId)) continue
      this.pageOf.delete(taskId)
      this.tasksOf.get(holder)?.delete(taskId)
    }
    triggerRef(this.change)
  }

  removePage(pageId: string): void {
    this.remove([...(this.tasksOf.get(pageId) ?? [])], pageId)
    this.tasksOf.delete(pageId)
  }

  onPage(pageId: string): string[] {
    void this.change.value
    return [...(this.tasksOf.get(pageId) ?? [])]
  }

  clear(): void {
    this.pageOf.clear()
    this.tasksOf.clear()
    triggerRef(this.change)
  }
}
