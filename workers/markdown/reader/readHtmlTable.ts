import { readPageHtml, writePageHtml } from '@/shared/pageHtml'
import { pageSchema } from '@/shared/pageHtml/schema'
import { parseMarkup } from '../parseMarkup'
import type { ReadBlocks } from './readBlocks'

/**
 * A table that markdown cannot express stands in the file as a page stores it. Another program's table is not read:
 * what the page could not hold of it would be lost.
 */
export function readHtmlTable(line: string, at: number): ReadBlocks | null {
  if (!line.startsWith('<table><tbody>') || !line.endsWith('</table>')) return null
  const page = readPageHtml(line, pageSchema(), parseMarkup)
  return writePageHtml(page).replaceAll('\n', '&#10;') === line ? { blocks: [page.child(0)], end: at + 1 } : null
}
