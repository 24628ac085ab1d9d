/** What is being written in dialogs, and is saved only by their button. */
const drafts = new Set<() => boolean>()

/** `isBegun` tells whether something would be lost now. The returned function removes the draft. */
export function registerDraft(isBegun: () => boolean): () => void {
  drafts.add(isBegun)
  return () => void drafts.delete(isBegun)
}

export function hasDraft(): boolean {
  return [...drafts].some(isBegun => isBegun())
}
