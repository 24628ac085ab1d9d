import type { NodeViewRenderer } from '@tiptap/core'
import type { Editor } from '@tiptap/vue-3'
import { h, shallowReactive, type Component } from 'vue'
import type { EditorContext } from '../EditorContext'
import { leaveFocusToText } from '../leaveFocusToText'
import type { EmbedProps } from './EmbedProps'
import { renderInEditor } from './renderInEditor'

const controls = 'input, textarea, button, a, [data-control]'

/**
 * Shows a node without content through a component. The engine's own way for components lets each of them listen to
 * every move of the caret, which is felt in a page of many formulas.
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
        // One that was just made opens when its view starts.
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
