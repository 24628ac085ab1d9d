import { commands as engineCommands, getNodeType, InputRule, type KeyboardShortcutCommand } from '@tiptap/core'
import type { Command } from '@tiptap/pm/state'
import { chainCommands } from '@tiptap/pm/commands'
import type { Editor } from '@tiptap/vue-3'
import { CodeBlock } from '@/shared/pageHtml'
import type { EditorContext } from '../../EditorContext'
import { staysItem } from '../../lists/insertBesideList'
import { leavePastedBlock } from '../../paste/leavePastedBlock'
import { insertBlocks } from '../insertBlocks'
import { CodeBlockComponent } from './CodeBlockComponent'
import { githubCodePaste, windowsLineEnds } from './codeClipboard'
import * as code from './codeCommands'
import { createHighlighting } from './createHighlighting'
import { keepCodeLines } from './keepCodeLines'
import { languageOf } from './languageOf'
import { writeOutElements } from './writeOutElements'

/** "```" and a blank begin a block of code, with a language if one stands between them: "```c++". */
const typedFence = /^(?:```|~~~)([\w+#.-]*)\s$/
const pairs = ["''", '""', '``', '()', '[]', '{}', '<>', '//']

function run(command: Command): KeyboardShortcutCommand {
  return ({ editor: { view } }) => command(view.state, view.dispatch)
}

export function createCodeBlock({ bubbleMenuExceptions, config, services }: EditorContext) {
  bubbleMenuExceptions.add(CodeBlock.name)

  return CodeBlock.extend({
    // So that a line can be written above code with which a page begins.
    extendNodeSchema: ({ name }) => (name === CodeBlock.name ? { createGapCursor: true } : {}),

    addNodeView:
      () =>
      ({ node, editor, getPos }) =>
        new CodeBlockComponent(node, editor as Editor, getPos),

    addCommands() {
      return {
        ...this.parent?.(),
        setNode:
          (nameOrType, attributes) =>
          ({ tr, chain, dispatch }) => {
            const type = getNodeType(nameOrType, tr.doc.type.schema)
            const isCode = type.spec.code
            // The engine would also lift the items beside this one.
            if (isCode && staysItem(tr.selection))
              return !dispatch || insertBlocks(tr, [type.create(attributes)]) !== null
            if (dispatch) (isCode ? writeOutElements : code.separateCodeLines)(tr)
            return chain().command(engineCommands.setNode(nameOrType, attributes)).run()
          },
      }
    },

    addInputRules() {
      return [
        new InputRule({
          find: typedFence,
          // As "/code" does it, so that it also works in a list, which holds no code.
          handler: ({ range, match, chain }) => {
            chain()
              .deleteRange(range)
              .toggleCodeBlock({ language: languageOf(match[1])! })
              .run()
          },
        }),
      ]
    },

    addKeyboardShortcuts() {
      const { editor, type } = this
      function turnIntoParagraph(): boolean {
        const { empty, from, $from } = editor.state.selection
        const isAtTop = from === 1 || $from.parent.content.size === 0
        return empty && $from.parent.type === type && isAtTop && run(code.codeToParagraphs)({ editor })
      }

      return {
        ...Object.fromEntries(
          pairs.map(pair => [pair.charAt(0), run(code.wrapSelection(pair.charAt(0), pair.charAt(1)))]),
        ),
        'Mod-Alt-c': run(chainCommands(code.codeToParagraphs, () => editor.commands.toggleCodeBlock())),
        Tab: run(code.indent),
        'Shift-Tab': run(code.outdent),
        'Mod-a': run(code.selectCode),
        Backspace: run(chainCommands(turnIntoParagraph, code.separateLines, code.deleteIndent, code.joinCodeAbove)),
        Delete: run(chainCommands(code.joinFirstLine, code.joinLineBelow)),
        Enter: run(chainCommands(code.leaveAfterEmptyLines, code.keepIndent)),
        ArrowDown: run(code.leaveAtPageEnd),
      }
    },

    addProseMirrorPlugins() {
      const lineEnds = services.utils.isWindows ? [windowsLineEnds(this.type)] : []
      return [
        createHighlighting(this.type),
        keepCodeLines(),
        githubCodePaste(this.type),
        leavePastedBlock(this.type),
        ...lineEnds,
      ]
    },
  }).configure(config.codeblock)
}
