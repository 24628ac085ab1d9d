/** Where each tab was scrolled to, under keys of its content's choice. It outlives what the tab shows. */
export class ScrollPositions {
  private readonly positions = new Map<string, Map<string, number>>()

  set(tabId: string, position: number, key: string): void {
    const ofTab = this.positions.get(tabId) ?? new Map<string, number>()
    this.positions.set(tabId, ofTab.set(key, position))
  }

  get(tabId: string, key: string): number | undefined {
    return this.positions.get(tabId)?.get(key)
  }

  /** Answers a function that brings the positions back, for a tab that may be opened again. */
  keep(tabId: string): () => void {
    const ofTab = this.positions.get(tabId)
    return () => void (ofTab && this.positions.set(tabId, ofTab))
  }

  forget(tabId: string): void {
    this.positions.delete(tabId)
  }
}
