import { Extension } from '@tiptap/core'
import { DOMSerializer } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import type { NodeViewConstructor } from '@tiptap/pm/view'

/**
 * Puts the bullets of lists and the line of quotes on the right if the text is Arabic or Hebrew. This is only drawn,
 * not stored.
 */
export const TextSide = Extension.create({
  name: 'textSide',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: new PluginKey('textSide'),
      props: { nodeViews: { bulletList: drawSided, orderedList: drawSided, blockquote: drawSided } },
    }),
  ],
})

const drawSided: NodeViewConstructor = node => {
  const { dom, contentDOM } = DOMSerializer.renderSpec(document, node.type.spec.toDOM!(node))
  const element = dom
  element.dir = 'auto'
  return { dom: element, contentDOM }
}
