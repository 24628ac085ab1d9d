import type { ImportTools } from './ImportTools'
import { toRecord, type ReadPage } from './readPages'

/**
 * Shows new pages in the window before their texts are converted and stored, so that a large vault can be looked at
 * soon. Until a page is stored, what the person does with it waits (`ExpectedPages`).
 */
export class Announcement {
  private readonly ids: string[] = []

  constructor(private readonly tools: ImportTools) {}

  add(pages: ReadPage[]): void {
    const { context, vault } = this.tools
    const { Documents } = context.$deviceService
    if (!Documents.isShown(vault.id)) return

    const asListed = { vaultId: vault.id, mdContent: undefined, awaitsText: true }
    const listed = pages.map(page => ({ ...toRecord(this.tools, page, ''), ...asListed }))
    const ids = listed.map(({ id }) => id)
    Documents.expected.expect(ids)
    this.ids.push(...ids)
    context.emit('store', 'dispatch:document/indexedDBUpdate', listed)
  }

  /** Removes pages from the window again that could not be stored. */
  end(): void {
    const { context } = this.tools
    const { expected } = context.$deviceService.Documents
    const missing = this.ids.filter(id => expected.has(id))
    if (missing.length) context.emit('store', 'dispatch:document/indexedDBDelete', missing)
    expected.settle(missing)
  }
}
