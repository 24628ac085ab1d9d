import { Extension } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { readMarkdownLines } from '../paste/markdown/readMarkdownLines'
import { toParagraphs } from '../paste/markdown/toParagraphs'
import { fitsIntoList } from './fitsIntoList'
import { isInList } from './insertBesideList'

/** The engine takes null for this, though its types do not say so. */
const notMine = null as unknown as Slice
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
          if (isPlain || !isInList($context)) return notMine

          const lines = toParagraphs(text, schema)
          const paragraphs = lines.filter(({ textContent }) => textContent.trim())
          const whole = readMarkdownLines(lines, schema)
          if (whole && !fitsIntoList(whole))
            return paragraphs.length > 1 ? new Slice(Fragment.from(whole), 0, 0) : notMine

          const markdown = readMarkdownLines(paragraphs, schema)
          if (!markdown && paragraphs.length < 2) return notMine
          const blocks = markdown ?? paragraphs.map(({ content }) => $context.parent.type.create(null, content))
          const items = blocks.flatMap(block => {
            return lists.includes(block.type.name) ? block.children : [schema.nodes.listItem!.create(null, block)]
          })
          return Slice.maxOpen(Fragment.from($context.node(-2).type.create(null, items)))
        },
      },
    }),
  ],
})
