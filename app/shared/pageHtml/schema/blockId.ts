import { Extension, type Attribute } from '@tiptap/core'
import type { StoredElement } from './storedAttributes'

/** The blocks that others point to: the outline, task records, the assistant. */
export const blocksWithId = ['heading', 'blockquote', 'mermaid-component', 'taskItemContent']

/** Stored as `data-id`; a task, which writes its attributes itself, stores it as `id`. */
export const blockIdAttribute: Partial<Attribute> = {
  default: null,
  parseHTML: (element: StoredElement) => element.getAttribute('data-id') || element.getAttribute('id'),
  renderHTML: ({ id }: { id?: unknown }) => (id ? { 'data-id': id } : {}),
}

/**
 * Reads and writes the ids of the engine's own blocks. The editor's `uniqueID` takes its place there and also makes new
 * ids.
 */
export const BlockIds = Extension.create({
  name: 'blockIds',
  addGlobalAttributes: () => [{ types: ['heading', 'blockquote'], attributes: { id: blockIdAttribute } }],
})
