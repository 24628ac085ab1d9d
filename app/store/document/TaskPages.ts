import { shallowReactive, shallowRef, triggerRef } from 'vue'

/** Which page holds which task. */
export class TaskPages {
  /** By task id: the id of its page. */
  private readonly holders = new Map<string, string>()
  readonly pageOf = shallowReactive(this.holders)
  /** By page id: the tasks that it has held. Some may have gone to another page since. */
  private readonly tasksOf = new Map<string, readonly string[]>()
  private readonly change = shallowRef<undefined>()

  add(taskIds: readonly string[], pageId: string): void {
    const held = this.heldBy(pageId)
    for (const taskId of taskIds) this.pageOf.set(taskId, pageId)
    this.tasksOf.set(pageId, held.length > 0 ? [...new Set([...held, ...taskIds])] : taskIds)
    triggerRef(this.change)
  }

  /** A task that another page took over meanwhile stays with that page. */
  remove(taskIds: readonly string[], pageId?: string): void {
    for (const taskId of taskIds) {
      const holder = this.holders.get(taskId)
      if (!holder || (pageId && holder !== pageId)) continue
      this.pageOf.delete(taskId)
    }
    triggerRef(this.change)
  }

  removePage(pageId: string): void {
    this.remove(this.heldBy(pageId), pageId)
    this.tasksOf.delete(pageId)
  }

  onPage(pageId: string): string[] {
    void this.change.value
    return this.heldBy(pageId)
  }

  clear(): void {
    this.pageOf.clear()
    this.tasksOf.clear()
    triggerRef(this.change)
  }

  private heldBy(pageId: string): string[] {
    return (this.tasksOf.get(pageId) ?? []).filter(taskId => this.holders.get(taskId) === pageId)
  }
}
