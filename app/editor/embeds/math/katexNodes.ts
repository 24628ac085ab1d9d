import { InputRule, PasteRule, type Editor } from '@tiptap/core'
import { BlockKatex, InlineKatex } from '@/shared/pageHtml'
import { findFormulas } from '@/shared/pageHtml/patterns'
import type { EditorContext } from '../../EditorContext'
import { atEnd, withInner } from '../../marks/withTypedSigns'
import { createEmbedView } from '../createEmbedView'
import { insertBlocks } from '../insertBlocks'
import BlockKaTeXComponent from './BlockKaTeXComponent.vue'
import InlineKaTeXComponent from './InlineKaTeXComponent.vue'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    blockKatex: {
      /** Inserts an empty formula in place of the selection and opens its source. */
      insertEquation: () => ReturnType
    }
  }
}

const typedBlock = /^(\$\$\S+)$/
/** In markdown these hold text alone, so "$$x$$" becomes a formula within it. */
const linesOfText = new Set(['listItem', 'tableCell', 'tableHeader'])

export function createInlineKatex(context: EditorContext) {
  return InlineKatex.extend({
    addNodeView: () => createEmbedView(InlineKaTeXComponent, context),

    addKeyboardShortcuts() {
      return { Backspace: () => deleteBeforeCaret(this.editor, this.name) }
    },

    addInputRules() {
      return [
        new InputRule({
          find: text => atEnd(findFormulas(text), text),
          handler: ({ state: { tr }, range, match }) => {
            tr.replaceWith(range.from, range.to, this.type.create({ expression: match[1] }))
          },
        }),
      ]
    },

    addPasteRules() {
      return [
        new PasteRule({
          find: text => findFormulas(text).map(withInner),
          handler: ({ state: { doc, schema, tr }, range: { from, to }, match }) => {
            if (doc.rangeHasMark(from, to, schema.marks.code!)) return
            tr.replaceWith(from, to, this.type.create({ expression: match[1] }))
          },
        }),
      ]
    },
  })
}

export function createBlockKatex(context: EditorContext) {
  return BlockKatex.extend({
    addNodeView: () => createEmbedView(BlockKaTeXComponent, context),

    addKeyboardShortcuts() {
      return { Backspace: () => deleteBeforeCaret(this.editor, this.name) }
    },

    addCommands() {
      return {
        insertEquation:
          () =>
          ({ tr, dispatch }) =>
            !dispatch || insertBlocks(tr, [this.type.create({ expression: '', new: true })]) !== null,
      }
    },

    addInputRules() {
      return [
        new InputRule({
          find: typedBlock,
          handler: ({ state: { doc, tr }, range: { from, to }, match }) => {
            if (linesOfText.has(doc.resolve(from).node(-1).type.name)) return null
            const formula = this.type.create({ expression: match[0].slice(2), new: true })
            insertBlocks(tr.delete(from, to), [formula], { from, to: from })
            return undefined
          },
        }),
      ]
    },
  })
}

function deleteBeforeCaret(editor: Editor, name: string): boolean {
  const { empty, from, $from } = editor.state.selection
  return empty && $from.nodeBefore?.type.name === name && editor.commands.deleteRange({ from: from - 1, to: from })
}
