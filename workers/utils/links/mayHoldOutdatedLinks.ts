import { EntityType } from '@/shared/constants'
import { withSlashes, type ConversionContext } from '../ConversionContext'
import { extractWikilinks, resolveWikilink } from './wikilinks'

/** Whether a link of the text may lead elsewhere since these pages have moved. Their former paths stand by their ids. */
export function mayHoldOutdatedLinks(
  markdown: string,
  formerPaths: Record<string, string>,
  { storage, vaultId, entity }: ConversionContext,
): boolean {
  const paths = Object.values(formerPaths).map(path => withSlashes(path, storage.sep))
  const hasMoved = entity.id !== undefined && entity.id in formerPaths
  // Of namesakes a link means the nearest.
  const isAmbiguous = (link: string) => storage.getByIndex(vaultId, EntityType.DOCUMENT, link).length > 1
  return markdown
    .split('\n')
    .flatMap(extractWikilinks)
    .flatMap(link => resolveWikilink(link.slice(2, -2).replaceAll('\\|', '|')))
    .some(({ link }) => paths.some(path => path.endsWith(link)) || (hasMoved && isAmbiguous(link)))
}
