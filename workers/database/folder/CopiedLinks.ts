import { pick, pickBy } from 'lodash-es'
import type { Image } from '@/shared/records'
import { lastSegment, ReservedPaths } from '@/shared/vaultFolder'
import { PageLinks } from '../links/PageLinks'
import { renewLinks } from '../links/renewLinks'
import type { ImportTools } from './ImportTools'
import type { ReadPage } from './readPages'
import { fromImporter } from '../base/saveOptions'

/**
 * Corrects the links among copied files. Example: the copied "Trip.md" links to [[Plan]], but the vault has a "Plan.md"
 * already, so the copied one became "Plan 1.md". The link has to lead to the copy and not to the page that was there.
 */
export class CopiedLinks {
  private readonly links = new PageLinks()
  /** By the ids of pages and pictures: where their files were copied from. */
  private readonly sources: Record<string, [string]> = {}

  private constructor(
    private readonly tools: ImportTools,
    private readonly namesInVault: ReservedPaths,
  ) {}

  /** To be called before the first page is copied, since it notes the names that are in the vault. */
  static async begin(tools: ImportTools): Promise<CopiedLinks> {
    const { context, vault } = tools
    const stored = await context.$deviceService.Documents.table(vault.id).listIndexed('filepath')
    const names = stored.map(({ value }) => lastSegment(value as string, context.$config.sep))
    return new CopiedLinks(tools, new ReservedPaths(names))
  }

  add(read: readonly ReadPage[], contents: readonly string[]): void {
    for (const [index, { page, file }] of read.entries()) {
      this.links.set(page.id, contents[index])
      this.sources[page.id] = [file.filepath]
    }
  }

  /** To be called before these get the paths of their copies. */
  addImages(images: readonly Image[]): void {
    for (const { id, filepath } of images) if (filepath) this.sources[id] = [filepath]
  }

  /**
   * To be called when all pages are copied and their new paths are known. Unless all folders and files have the names that
   * they had (`isAsItWas`), any link may lead elsewhere.
   */
  async renew(isAsItWas: boolean): Promise<void> {
    const { context, vault } = this.tools
    const { sep } = context.$config
    const namesakes = pickBy(this.sources, ([path]) => !isAsItWas || this.namesInVault.has(lastSegment(path, sep)))
    const linking = this.links.listLinkingTo(namesakes)
    const formerPaths = { ...namesakes, ...pick(this.sources, linking) }
    await renewLinks(context.$deviceService.Documents, vault.id, linking, { formerPaths }, fromImporter.clientId)
  }
}
