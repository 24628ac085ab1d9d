import DOMPurify from 'dompurify'
import { Marked } from 'marked'

const textTags = ['p', 'br', 'hr', 'strong', 'em', 'del', 'code', 'pre', 'blockquote', 'a', 'ul', 'ol', 'li']
const headingTags = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6']
const tableTags = ['table', 'thead', 'tbody', 'tr', 'th', 'td']

const markdown = new Marked({
  breaks: true,
  // A box to tick would do nothing here.
  renderer: { checkbox: ({ checked }) => (checked ? '☑ ' : '☐ ') },
})

/** The markdown of an answer as text and links. Nothing in it can run, or fetch anything by being shown. */
export function renderAnswer(text: string): DocumentFragment {
  const html = markdown.parse(text, { async: false })
  const fragment = DOMPurify.sanitize(html, {
    ALLOWED_TAGS: [...textTags, ...headingTags, ...tableTags],
    ALLOWED_ATTR: ['href', 'start'],
    ADD_URI_SAFE_ATTR: ['start'],
    ALLOWED_URI_REGEXP: /^(?:https?|mailto):/i,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  })
  if (!fragment) return document.createDocumentFragment()
  // The words of a link are the model's; where it leads is there to be seen.
  for (const link of fragment.querySelectorAll('a')) link.title = link.href
  return fragment
}

/** The beginning of an answer that stays as it is, whatever follows: all but its last block. */
export function finishedPart(text: string): string {
  const blocks = markdown.lexer(text)
  const last = blocks.findLastIndex(({ type }) => type !== 'space')
  const finished = blocks
    .slice(0, Math.max(last, 0))
    .map(({ raw }) => raw)
    .join('')
  return text.startsWith(finished) ? finished : ''
}
