import type { FormerPaths } from '@/shared/bus/requests/utils'
import { findAddressedFile, listReferences } from '@/shared/pageHtml/patterns'
import { withoutPageEnding } from '@/shared/vaultFolder'
import type { WorkerContext } from '../context'

export interface MovedFolder {
  from: string
  to: string
}

interface LinkingPage {
  id: string
  filepath?: string | null
  content?: string
  yamlHeader?: unknown
}

/**
 * Finds the files to which these pages link and which are neither pages nor pictures, such as a PDF. Answers their
 * present paths by their former ones. They have no records, so the disk is asked. They move only with their folders.
 */
export async function findOtherFiles(
  context: WorkerContext,
  vaultFolder: string,
  pages: readonly LinkingPage[],
  formerPaths: FormerPaths,
  movedFolders: readonly MovedFolder[],
): Promise<Record<string, string>> {
  const { sep } = context.$config
  const withSlashes = (path: string) => (sep === '/' ? path : path.replaceAll(sep, '/'))
  const top = withSlashes(vaultFolder)
  const named = pages.flatMap(page => {
    const places = [formerPaths[page.id]?.[0], page.filepath].map(path => withSlashes(path ?? ''))
    return listReferences(page).flatMap(({ by, target }) => {
      if (by === 'id') return []
      if (by === 'name') return `${top}/${target}`
      return places.flatMap(from => findAddressedFile(target, from, top) ?? [])
    })
  })
  const others = [...new Set(named)].filter(path => /\.\w+$/.test(path) && withoutPageEnding(path) === path)
  const found = others.map(async path => {
    const folder = movedFolders.find(({ from }) => path.startsWith(`${withSlashes(from)}/`))
    const present = folder ? withSlashes(folder.to) + path.slice(folder.from.length) : path
    const filepath = sep === '/' ? present : present.replaceAll('/', sep)
    const { payload: isThere } = await context.invoke('deviceService', 'entity:exists', { filepath })
    return isThere ? [[path, present]] : []
  })
  return Object.fromEntries((await Promise.all(found)).flat()) as Record<string, string>
}
