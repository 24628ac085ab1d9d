import { Paragraph as EngineParagraph } from '@tiptap/extension-paragraph'

/** Pages have no line breaks: one that comes with pasted or older HTML ends the paragraph. */
export const Paragraph = EngineParagraph.extend({
  parseHTML: () => [{ tag: 'p' }, { tag: 'br', closeParent: true }],
})
