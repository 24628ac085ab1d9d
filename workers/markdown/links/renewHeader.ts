import { EntityType } from '@/shared/constants'
import { withoutPageEnding } from '@/shared/vaultFolder'
import { withSlashes, type ConversionContext } from '../ConversionContext'
import { findMovedFile, type MovedFiles } from './mayHoldOutdatedLinks'

/** Other programs read links in a page's properties, such as `prev: "[[Plan]]"`. They follow the pages as those in its text do. */
export function renewHeader(header: string, movedFiles: MovedFiles, { storage, vaultId }: ConversionContext): string {
  if (!header.includes('[[')) return header
  return header.replace(/('?)\[\[([^[\]|#\n]+)/g, (all, quote: string, name: string) => {
    const present = findMovedFile(`/${withoutPageEnding(name.trim())}.md`, movedFiles)
    if (!present) return all
    const path = storage.getLeastCommonPath(vaultId, EntityType.DOCUMENT, present.replaceAll('/', storage.sep))
    const target = withoutPageEnding(withSlashes(path, storage.sep))
    return `${quote}[[${quote ? target.replaceAll("'", "''") : target}`
  })
}
