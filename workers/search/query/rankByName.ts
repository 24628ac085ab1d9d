import { SearchIndex } from '@/shared/constants'
import { NameFit, nameFit, toComparedName, type ComparedName } from '@/shared/names/nameFit'
import type { FolderPaths } from '../fields/FolderPaths'
import type { IndexEntry } from '../indexes/RecordIndex'

/** Decides between records with exactly the same name: pages come before templates, and both before all others. */
const kindBonus: Partial<Record<SearchIndex, number>> = { [SearchIndex.DOCUMENT]: 0.4, [SearchIndex.TEMPLATE]: 0.2 }
const SPELLING_BONUS = 0.1

/** Tells how well the name of a record fits what was typed. From `NameFit.SAME` on, it is exactly that. */
export function rankByName(typedText: string, folders: FolderPaths): (entry: IndexEntry) => number {
  const typed = toComparedName(typedText)
  const spelling = typedText.normalize().trim()
  const namesFolder = typed.text.includes('/')
  return entry => {
    const fit = nameFit(entry.name, typed)
    const isNamed = fit === NameFit.SAME || isKeyOf(entry, typed) || (namesFolder && isPathOf(entry, typed, folders))
    if (!isNamed) return fit
    const bonus = entry.inactive ? 0 : (kindBonus[entry.searchIndexType] ?? 0)
    return NameFit.SAME + bonus + (spelling.endsWith(entry.title.trim()) ? SPELLING_BONUS : 0)
  }
}

/** Issues can also be named by their keys, such as "MOON-2" and "#12", with which their titles begin. */
function isKeyOf({ searchIndexType, name }: IndexEntry, { text }: ComparedName): boolean {
  if (searchIndexType !== SearchIndex.INTEGRATION_DATA || text.includes(' ')) return false
  return name.text.startsWith(text) && name.text[text.length] === ' '
}

/** "Garden/Plan" names the page "Plan" in the folder "Garden". */
function isPathOf({ name, folderId }: IndexEntry, { text }: ComparedName, folders: FolderPaths): boolean {
  if (!folderId || !text.endsWith(`/${name.text}`)) return false
  return `/${folders.pathOf(folderId)?.text}/${name.text}`.endsWith(`/${text}`)
}
