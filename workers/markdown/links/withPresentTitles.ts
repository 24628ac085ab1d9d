import { EntityType } from '@/shared/constants'
import { escapeAttribute } from '@/shared/pageHtml/escapeHtml'
import type { ConversionContext } from '../ConversionContext'

const pageLink = /(<inline-document-link id="([^"]*)"(?: \w+="[^"]*")*?)(?: title="[^"]*")?>/g

/**
 * The page with the present titles of those that have moved in its links. When a page is deleted, the title that a link
 * remembers is all that is left of it.
 */
export function withPresentTitles(html: string, { storage, vaultId, followed }: ConversionContext): string {
  return html.replace(pageLink, (link: string, start: string, id: string) => {
    const title = followed?.has(id) && storage.getById(vaultId, EntityType.DOCUMENT, id)?.title
    return title ? `${start} title="${escapeAttribute(title)}">` : link
  })
}
