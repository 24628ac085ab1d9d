import type { NodeViewRenderer } from '@tiptap/core'
import type { Editor } from '@tiptap/vue-3'
import { h, shallowReactive, type Component } from 'vue'
import type { EditorContext } from '../EditorContext'
import { leaveFocusToText } from '../leaveFocusToText'
import type { EmbedProps } from './EmbedProps'
import { renderInEditor } from './renderInEditor'

const controls = 'input, textarea, button, a, [data-control]'

/**
 * Draws a node without text by a component. The engine's own renderer makes each component listen to every move of the
 * caret, which is slow in a page with many formulas.
 */
export function createEmbedView(component: Component, context: EditorContext): NodeViewRenderer {
  return ({ editor, node, getPos }) => {
    const dom = document.createElement(node.isInline ? 'span' : 'div')
    dom.className = node.isInline ? 'embed embed--inline' : 'embed embed--block'

    const props = shallowReactive<EmbedProps>({
      editor: editor as Editor,
      context,
      node,
      selected: false,
      getPos,
      updateAttributes(attributes, { addToHistory = true } = {}) {
        const position = editor.isDestroyed ? undefined : getPos()
        if (position === undefined || !editor.isEditable) return
        const { tr } = editor.state
        for (const [name, value] of Object.entries(attributes)) {
          if (props.node.attrs[name] !== value) tr.setNodeAttribute(position, name, value)
        }
        if (tr.docChanged) editor.view.dispatch(tr.setMeta('addToHistory', addToHistory))
      },
    })

    const stopDrawing = renderInEditor(props.editor, dom, () => h(component, { ...props }))

    return {
      dom,
      update(next) {
        // A new formula or diagram opens its editor when it is drawn for the first time. Returning false makes the
        // engine draw it anew.
        if (next.type !== node.type || (next.attrs.new && !props.node.attrs.new)) return false
        props.node = next
        return true
      },
      selectNode: () => void (props.selected = true),
      deselectNode: () => void (props.selected = false),
      stopEvent: ({ target }) => target instanceof Element && target.closest(controls) !== null,
      ignoreMutation: () => true,
      destroy() {
        leaveFocusToText(editor, dom)
        stopDrawing()
      },
    }
  }
}
