import { plainWords } from '@/shared/pageHtml/plainWords'

/** The text of HTML. Markdown and plain text stay as they are. */
export function parseContent(markup: string | null | undefined): string {
  if (!markup) return ''
  return markup.startsWith('<') || markup.endsWith('>') ? plainWords(markup) : markup
}
