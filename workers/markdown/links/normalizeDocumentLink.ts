import { withoutPageEnding } from '@/shared/vaultFolder'

/** The path of a file as links have it: "Work/Plan" for "/v/Work/Plan.md" in the vault "/v/". */
export function normalizeDocumentLink(vaultFolder: string, filepath: string): string {
  const path = vaultFolder && filepath.startsWith(vaultFolder) ? filepath.slice(vaultFolder.length) : filepath
  return withoutPageEnding(path)
}
