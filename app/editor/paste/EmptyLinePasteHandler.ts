import { Extension } from '@tiptap/core'
import { Fragment, Slice } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'

/** Keeps the empty lines when text is pasted as plain text (Ctrl+Shift+V). The engine would drop them. */
export const EmptyLinePasteHandler = Extension.create({
  name: 'empty-line-paste-handler',

  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('empty-line-paste-handler'),
      props: {
        // Null leaves the text to the engine, although its types do not say so.
        clipboardTextParser(text, $context, isPlain) {
          if (!isPlain) return null as unknown as Slice
          const { schema } = $context.doc.type
          const lines = text.split(/\r\n?|\n/).map(line => {
            return schema.nodes.paragraph!.create(null, line ? schema.text(line, $context.marks()) : null)
          })
          return Slice.maxOpen(Fragment.from(lines))
        },
      },
    }),
  ],
})
