import { Extension } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { TASK_NODE } from '@/shared/pageHtml'
import { readMarkdownLines } from '../paste/markdown/readMarkdownLines'

/** The engine takes null for this, though its types do not say so. */
const notMine = null as unknown as Slice
const lines = ['paragraph', TASK_NODE]
const lists = ['bulletList', 'orderedList']

/** Text that is pasted into a line of a list becomes lines of that list: tasks, where that one is a task. */
export const PastedLines = Extension.create({
  name: 'pastedLines',

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('pastedLines'),
      props: {
        clipboardTextParser(text, $context, isPlain) {
          const { schema } = $context.doc.type
          const pasted = text.split(/[\r\n]+/).filter(line => line.trim())
          if (isPlain || $context.node(-1)?.type.name !== 'listItem') return notMine

          const paragraphs = pasted.map(line => schema.nodes.paragraph!.create(null, schema.text(line)))
          const markdown = readMarkdownLines(paragraphs, schema)
          if (!markdown && pasted.length < 2) return notMine
          const blocks = markdown ?? paragraphs.map(({ content }) => $context.parent.type.create(null, content))
          if (!blocks.every(({ type }) => [...lines, ...lists].includes(type.name))) return notMine
          const items = blocks.flatMap(block => {
            return lists.includes(block.type.name) ? block.children : [schema.nodes.listItem!.create(null, block)]
          })
          return Slice.maxOpen(Fragment.from($context.node(-2).type.create(null, items)))
        },
      },
    }),
  ],
})
