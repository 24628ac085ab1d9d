import { namePlaceholder } from '@/shared/pageHtml/namePlaceholders'
import { plainWords, type NameOf } from '@/shared/pageHtml/plainWords'

/** Events of a calendar stand as HTML in markdown too. */
const eventInMarkdown = /<inline-event id="([^"]*)"[^<>]*>([^<]*)<\/inline-event>/g
const namedByRecord = new Set(['inline-event', 'inline-document-link', 'vue-document'])

const nameOf: NameOf = (element, id, remembered) =>
  namedByRecord.has(element) ? namePlaceholder(id, remembered) : undefined

/**
 * The plain text of HTML. Markdown and plain text stay as they are. Where a page or an event is named, a placeholder is
 * put (`namePlaceholder`), since it may be renamed later.
 */
export function parseContent(markup: string | null | undefined): string {
  if (!markup) return ''
  const text = markup.replace(eventInMarkdown, (_, id: string, remembered: string) => namePlaceholder(id, remembered))
  return text.startsWith('<') || text.endsWith('>') ? plainWords(text, nameOf) : text
}
