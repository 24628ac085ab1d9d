import { groupBy, memoize, partition } from 'lodash-es'
import { computed } from 'vue'
import type { AppServices } from '@/services'
import { findLinkedPage, findNamedFile } from '@/shared/pageHtml/patterns'
import type { Document } from '@/shared/records'
import { folderPathOf, pagePathOf } from '@/shared/vaultFolder'
import { useKnownVaults } from '../vault/useKnownVaults'
import { nameOfFile, type PageTables } from './pageTables'

interface PageFile {
  id: string
  filepath: string
}

/** Where the files of pages lie, and which pages links such as `[plan](../Plan.md)` mean by that. */
export function createPageFiles(services: AppServices, { pages, maps, linkingByAddress }: PageTables) {
  /** No address can name the place that a vault without a folder has here. So none leads into it from outside. */
  function vaultFolder(): string {
    return withSlashes(useKnownVaults().active?.filepath) || '.'
  }

  /**
   * Answers the files of pages, with "/" on every system. Where a page has none, as on a phone, or for a day before its
   * first word, its record tells which one it has on other devices.
   */
  function createFileOf(): (page: Document) => PageFile {
    const folders = services.entities.folder
    const vault = { vaultPath: vaultFolder(), sep: '/' } as const
    const pathOfFolder = memoize((id: string | null | undefined): string => {
      const folder = folders.byId(id ?? '')
      const way = folder ? [...folders.getParents(folder.id), folder] : []
      return way.reduce((path, each) => withSlashes(each.filepath) || folderPathOf(each, path, vault), vault.vaultPath)
    })
    return page => ({
      id: page.id,
      filepath: withSlashes(page.filepath) || pagePathOf(page, pathOfFolder(page.projectId), vault),
    })
  }

  /** The page to which the address of a link on another page leads. */
  function byAddress(address: string, from: Document | null): Document | null {
    if (!from) return null
    const fileOf = createFileOf()
    const find = (among: Document[]) => findLinkedPage(address, among.map(fileOf), fileOf(from), vaultFolder())
    const [withFile, others] = partition(pages.list, page => page.filepath)
    return pages.get((find(withFile) ?? find(others))?.id ?? '')
  }

  /** Made anew when somebody asks after a change. Several links are asked for at once. */
  const byFileName = computed(() => groupBy(pages.list.map(createFileOf()), ({ filepath }) => nameOfFile(filepath)))

  /** The page that `[[Work/Plan]]` means on another one: "/Work/Plan.md" in the vault, else the nearest that ends so. */
  function byName(path: string, from: Document | null): Document | null {
    const named = byFileName.value[nameOfFile(path)] ?? []
    const page = from && createFileOf()(from)
    const found =
      findLinkedPage(path, named, page, vaultFolder()) ??
      findNamedFile({ by: 'name', target: path, isPicture: false }, named, page, vaultFolder())
    return pages.get(found?.id ?? '')
  }

  /** The pages with a link that may lead to this one. A page of its name in another folder is not meant. */
  function linkingByFile(pageId: string): string[] {
    const page = pages.get(pageId)
    if (!page) return []
    const fileOf = createFileOf()
    const file = fileOf(page)
    return [...linkingByAddress.ids(nameOfFile(file.filepath))].filter(id => {
      const linking = pages.get(id)
      const from = linking && fileOf(linking)
      return maps.get(id)?.addresses?.some(address => findLinkedPage(address, [file], from, vaultFolder()))
    })
  }

  return { byAddress, byName, linkingByFile, filePath: (page: Document): string => createFileOf()(page).filepath }
}

function withSlashes(path: string | null | undefined): string {
  return path?.replaceAll('\\', '/') ?? ''
}
