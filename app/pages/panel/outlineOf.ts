import { plainPageWords } from '@/entities/page/plainPageWords'
import { pageSchema, readPageHtml, writePageHtml } from '@/shared/pageHtml'
import type { Document, PageHtml } from '@/shared/records'

export interface OutlineEntry {
  level: number | 'title'
  id: string
  textContent: string
}

/** The title and the headings that stand in the page itself: not those in lists, quotes or tables. */
export function outlineOf({ title, content }: Pick<Document, 'title' | 'content'>): OutlineEntry[] {
  if (!content) return []
  const blocks = /<h[1-6]/.test(content) ? readPageHtml(content, pageSchema(), parseHeadings).children : []
  const headings = blocks
    .filter(block => block.type.name === 'heading' && block.childCount > 0)
    .map(heading => ({
      level: Number(heading.attrs.level),
      id: String(heading.attrs.id ?? ''),
      textContent: plainPageWords(writePageHtml(heading)),
    }))
  return title ? [{ level: 'title', id: 'title', textContent: title }, ...headings] : headings
}

/** Reads only the headings. For a long page the rest would take many times as long, at every pause in the typing. */
function parseHeadings(html: PageHtml): HTMLElement {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  body.replaceChildren(...[...body.children].filter(({ tagName }) => /^H[1-6]$/.test(tagName)))
  return body
}
