import { readPageHtml, writePageHtml } from '@/shared/pageHtml'
import { pageSchema } from '@/shared/pageHtml/schema'
import { readMarkup } from '../readMarkup'
import type { ReadBlocks } from './readBlocks'

/**
 * Reads a table that markdown cannot express, one with joined cells for example. The writer puts it into the file as
 * pages store it. HTML tables that other programs have written stay text, because a page might lose parts of them.
 */
export function readHtmlTable(line: string, at: number): ReadBlocks | null {
  if (!line.startsWith('<table><tbody>') || !line.endsWith('</table>')) return null
  const page = readPageHtml(line, pageSchema(), readMarkup)
  return writePageHtml(page).replaceAll('\n', '&#10;') === line ? { blocks: [page.child(0)], end: at + 1 } : null
}
