import DOMPurify from 'dompurify'
import { marked } from 'marked'

const textTags = ['p', 'br', 'hr', 'strong', 'em', 'del', 'code', 'pre', 'blockquote', 'a', 'ul', 'ol', 'li']
const headingTags = ['h1', 'h2', 'h3', 'h4', 'h5', 'h6']
const tableTags = ['table', 'thead', 'tbody', 'tr', 'th', 'td']

/** The markdown of an answer as text and links. Nothing in it can run, or fetch anything by being shown. */
export function renderAnswer(markdown: string): DocumentFragment {
  const fragment = DOMPurify.sanitize(marked.parse(markdown, { async: false, breaks: true }), {
    ALLOWED_TAGS: [...textTags, ...headingTags, ...tableTags],
    ALLOWED_ATTR: ['href', 'start'],
    ADD_URI_SAFE_ATTR: ['start'],
    ALLOWED_URI_REGEXP: /^(?:https?|mailto):/i,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  })
  return fragment ?? document.createDocumentFragment()
}
