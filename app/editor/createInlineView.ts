import type { Editor, NodeViewRenderer } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { h, render, type Component } from 'vue'
import type { EditorContext } from './EditorContext'
import type { SelectedAlone } from './embeds/SelectedEmbeds'
import { leaveFocusToText } from './leaveFocusToText'

export interface InlineViewProps {
  editor: Editor
  context: EditorContext
  node: Node
  /** Undefined once the node is no longer in the page. */
  getPos: () => number | undefined
  selected?: boolean
}

/**
 * For links and mentions: the arrows put the caret before or behind them, where every letter is text. The engine would
 * select them, and the next letter would take their place.
 */
export const betweenLetters = { selectable: false }

/**
 * Draws a node within a line, such as a link to a page, by a component. The engine's own renderer for components does
 * some work for each node at every key, which is too slow for a page with hundreds of links.
 */
export function createInlineView(component: Component, context: EditorContext): NodeViewRenderer {
  return ({ node: first, editor, getPos }) => {
    const dom = document.createElement('span')
    let node = first
    let selected = false

    function draw(): void {
      const content = h(component, { editor, context, node, getPos, selected } satisfies InlineViewProps)
      content.appContext = (editor as ReturnType<EditorContext['editor']>)?.appContext ?? null
      render(content, dom)
    }
    const stopDrawing = context.whileShown.run(() => {
      draw()
      return () => render(null, dom)
    })

    function select(isSelected: boolean): void {
      selected = dom.classList.toggle('has-focus', isSelected)
      draw()
    }

    return {
      dom,
      update(next, decorations) {
        if (next.type !== node.type) return false
        const hasChanged = next !== node
        const isSelected = decorations.some(({ spec }) => (spec as Partial<SelectedAlone>).isSelectedAlone)
        node = next
        if (isSelected !== selected) select(isSelected)
        else if (hasChanged) draw()
        return true
      },
      stopEvent: ({ target }) => target instanceof HTMLInputElement,
      ignoreMutation: () => true,
      destroy() {
        leaveFocusToText(editor, dom)
        stopDrawing()
      },
    }
  }
}
