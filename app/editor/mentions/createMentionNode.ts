import type { Node as NodeExtension } from '@tiptap/core'
import type { Component } from 'vue'
import { betweenLetters, createInlineView } from '../createInlineView'
import type { EditorContext } from '../EditorContext'

/** Makes the node for the mention of an issue, or for its search field. */
export function createMentionNode(stored: NodeExtension, context: EditorContext, view: Component): NodeExtension {
  context.bubbleMenuExceptions.add(stored.name)
  return stored.extend({ ...betweenLetters, addNodeView: () => createInlineView(view, context) })
}
