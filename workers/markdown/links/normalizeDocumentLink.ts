import { withoutPageEnding } from '@/shared/vaultFolder'

/** A file's path as links write it: within the vault, without its ending. Both paths with "/". */
export function normalizeDocumentLink(vaultFolder: string, filepath: string): string {
  const path = vaultFolder && filepath.startsWith(vaultFolder) ? filepath.slice(vaultFolder.length) : filepath
  return withoutPageEnding(path)
}
