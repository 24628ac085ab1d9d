import type { Node } from '@tiptap/pm/model'
import type { Editor } from '@tiptap/vue-3'
import type { EditorContext } from '../EditorContext'

/** The props of a component that draws a node without text, such as an image or a formula. */
export interface EmbedProps {
  editor: Editor
  context: EditorContext
  node: Node
  /** Whether this node alone is selected, not a range around it. */
  selected: boolean
  /** Undefined once the node is no longer in the page. */
  getPos: () => number | undefined
  /** Changes attributes of the node. Does nothing if they have these values already, or if the page is read-only. */
  updateAttributes: (attributes: Record<string, unknown>, options?: { addToHistory?: boolean }) => void
}
