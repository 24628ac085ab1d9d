import { Extension } from '@tiptap/core'
import { NodeSelection } from '@tiptap/pm/state'
import { MermaidComponent } from '@/shared/pageHtml'
import type { EditorContext } from '../../EditorContext'
import { createEmbedView } from '../createEmbedView'
import { insertBlocks } from '../insertBlocks'
import MermaidNodeView from './MermaidNodeView.vue'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    mermaid: {
      /** Inserts a diagram in place of the selection and opens its dialog. */
      insertMermaid: () => ReturnType
      /** Opens the dialog of the selected diagram. */
      openMermaid: () => ReturnType
    }
  }
}

export function createMermaid(context: EditorContext) {
  context.bubbleMenuExceptions.add(MermaidComponent.name)

  const node = MermaidComponent.extend({
    addNodeView: () => createEmbedView(MermaidNodeView, context),

    addCommands() {
      return {
        insertMermaid:
          () =>
          ({ tr, dispatch }) => {
            if (!dispatch) return true
            const position = insertBlocks(tr, [this.type.create({ new: true })])
            if (position !== null) tr.setSelection(NodeSelection.create(tr.doc, position))
            return position !== null
          },
        openMermaid:
          () =>
          ({ dispatch }) => {
            if (dispatch) context.services.events.emit('mermaid:enter')
            return true
          },
      }
    },
  })

  /**
   * The shortcut has to come before `PlainKeys`, which treats Shift+Enter as Enter. It is an extension of its own,
   * because a higher priority of the node would change its place in the schema.
   */
  const keys = Extension.create({
    name: 'mermaidKeys',
    priority: 1001,
    addKeyboardShortcuts: () => ({
      'Shift-Enter': ({ editor }) => Boolean(context.utils?.isNodeFocused(node.name)) && editor.commands.openMermaid(),
    }),
  })

  return [node, keys]
}
