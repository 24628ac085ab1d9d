import type { Node } from '@tiptap/pm/model'
import type { Editor } from '@tiptap/vue-3'
import type { EditorContext } from '../EditorContext'

/** What the component of a node without content is given. */
export interface EmbedProps {
  editor: Editor
  context: EditorContext
  node: Node
  /** Exactly this node is selected, and nothing around it. */
  selected: boolean
  /** Nothing once the node has left the page. */
  getPos: () => number | undefined
  /** Writes only what differs, and nothing in a page that is only read. */
  updateAttributes: (attributes: Record<string, unknown>, options?: { addToHistory?: boolean }) => void
}
