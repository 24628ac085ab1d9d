import type { Interaction } from '@/shared/bus/requests/search'
import type { Document } from '@/shared/records'

const PAGES_OF_A_VAULT = 50
/** Added to the factor 1 for the page that was opened last. For earlier ones it is less. */
const HIGHEST_BONUS = 0.5

/** The pages that were opened since the start: for each vault the newest first, each page once. */
export class InteractionList {
  private readonly byVault = new Map<string, Interaction[]>()

  of(vaultId: string): Interaction[] {
    return this.byVault.get(vaultId) ?? []
  }

  add({ content: _content, mdContent: _markdown, ...page }: Document): void {
    this.remove(page.vaultId, page.id)
    this.byVault.set(page.vaultId, [page, ...this.of(page.vaultId)].slice(0, PAGES_OF_A_VAULT))
  }

  remove(vaultId: string, pageId: string): void {
    this.byVault.set(
      vaultId,
      this.of(vaultId).filter(({ id }) => id !== pageId),
    )
  }

  removeVault(vaultId: string): void {
    this.byVault.delete(vaultId)
  }

  /** Each page with the factor by which its score in a search is multiplied. */
  *boosts(): Generator<[Interaction, number]> {
    for (const pages of this.byVault.values()) {
      for (const [position, page] of pages.entries())
        yield [page, 1 + HIGHEST_BONUS * (1 - position / PAGES_OF_A_VAULT)]
    }
  }
}
