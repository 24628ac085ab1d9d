import type { Node as NodeExtension } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import type { Component } from 'vue'
import { createInlineView } from '../createInlineView'
import type { EditorContext } from '../EditorContext'

/**
 * Makes the node for the mention of an issue, or for its search field. With a mention selected, Space and Enter call
 * `open`.
 */
export function createMentionNode(
  stored: NodeExtension,
  context: EditorContext,
  view: Component,
  open?: (id: string, url: string) => unknown,
): NodeExtension {
  context.bubbleMenuExceptions.add(stored.name)
  return stored.extend({
    addNodeView: () => createInlineView(view, context),

    addKeyboardShortcuts() {
      const openSelected = () => {
        const { selection } = this.editor.state
        const node = selection instanceof NodeSelection ? selection.node : null
        if (!open || node?.type.name !== stored.name || !node.attrs.id) return false
        context.utils?.setLastFocusPosition(selection.anchor)
        context.services.dropdown.hideAll()
        open(String(node.attrs.id), String(node.attrs.url ?? ''))
        return true
      }
      return { Space: openSelected, Enter: openSelected }
    },
  })
}
