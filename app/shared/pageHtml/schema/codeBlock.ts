import { CodeBlock as EngineCodeBlock } from '@tiptap/extension-code-block'
import { present, type StoredElement } from './storedAttributes'

export const CodeBlock = EngineCodeBlock.extend({
  addAttributes() {
    return {
      ...this.parent?.(),
      /** What files say of the code beside its language: a title, the lines to point out. */
      info: {
        default: null,
        parseHTML: (element: StoredElement) => element.getAttribute('data-info'),
        renderHTML: ({ info }: { info?: unknown }) => present({ 'data-info': info }),
      },
    }
  },
})
