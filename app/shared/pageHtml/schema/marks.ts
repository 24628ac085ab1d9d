import { Mark } from '@tiptap/core'
import { Code as EngineCode } from '@tiptap/extension-code'
import { Highlight as EngineHighlight } from '@tiptap/extension-highlight'
import { Link as EngineLink } from '@tiptap/extension-link'
import { isSafeAddress } from '../patterns/addresses'
import { present, textAttribute, type StoredElement } from './storedAttributes'

/** The engine's link with its attributes in the stored order and only addresses that can do no harm. */
export const Link = EngineLink.extend({
  priority: 50,

  addAttributes: () => ({
    href: textAttribute('href'),
    target: { default: '_blank', parseHTML: () => null, rendered: false },
    title: textAttribute('title'),
    /** The name in lower case by which the link refers to its address: "p" for `[my plan][p]` in the file. */
    reference: textAttribute('data-reference'),
  }),
  parseHTML: () => [
    {
      tag: 'a[href]',
      getAttrs: (element: StoredElement) => (isSafeAddress(element.getAttribute('href') ?? '') ? null : false),
    },
  ],
  renderHTML: ({ mark }) => {
    const href = String(mark.attrs.href ?? '')
    const fixed = { target: '_blank', rel: 'noopener noreferrer nofollow', spellcheck: 'false' }
    const given = present({ title: mark.attrs.title, 'data-reference': mark.attrs.reference as unknown })
    return ['a', { ...fixed, href: isSafeAddress(href) ? href : '', ...given }, 0]
  },
}).configure({ isAllowedUri: isSafeAddress })

/** Unlike the engine's own it may be bold or a link, as markdown writes it all the time. */
export const Code = EngineCode.extend({ excludes: '' })

export const Highlight = EngineHighlight.configure({ multicolor: true, HTMLAttributes: { class: 'text-highlight' } })

/** A key of the keyboard. Its text carries no other mark. */
export const Kbd = Mark.create({
  name: 'kbd',
  excludes: '_',
  inclusive: false,

  parseHTML: () => [{ tag: 'kbd' }],
  renderHTML: () => ['kbd', 0],
})

/** Text that was added or removed. */
export const Diff = Mark.create({
  name: 'diff',

  addAttributes: () => ({
    diffType: {
      default: null,
      parseHTML: (element: StoredElement) => {
        const classes = (element.getAttribute('class') ?? '').split(/\s+/)
        return classes.find(name => name.startsWith('diff'))?.includes('added') ? 'added' : 'removed'
      },
    },
  }),
  parseHTML: () => [{ tag: 'span[data-type="diff"]' }, { tag: 'span[class^="diff--"]' }],
  renderHTML: ({ mark }) => ['span', present({ class: `diff--${mark.attrs.diffType}` }), 0],
})
