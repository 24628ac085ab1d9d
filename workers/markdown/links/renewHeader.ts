import { EntityType } from '@/shared/constants'
import { withoutPageEnding } from '@/shared/vaultFolder'
import { withSlashes, type ConversionContext } from '../ConversionContext'
import { findMovedFile, type MovedFiles } from './mayHoldOutdatedLinks'

/** Renews links in the front matter of a page, such as `prev: "[[Plan]]"`, which other programs read. */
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
