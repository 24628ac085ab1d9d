import { Paragraph as EngineParagraph } from '@tiptap/extension-paragraph'

/**
 * Pages have no line breaks: one that comes with pasted or older HTML ends its line. Between
 * two lines it ends nothing, such as the cell around them.
 */
export const Paragraph = EngineParagraph.extend({
  parseHTML: () => [{ tag: 'p' }, { tag: 'br', closeParent: true, context: 'paragraph/|heading/|taskItemContent/' }],
})
