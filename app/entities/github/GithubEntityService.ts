import type { PayloadOf, ReplyOf } from '@/shared/bus'
import {
  getPullRequestId,
  getRepositoryName,
  GithubIntegrationDataType as Type,
  GithubOperation,
  isGithubPullRequest,
  parseGithubUrl,
  resolveId,
  type GithubItem,
  type GithubRequests,
  type GithubRestAnswer,
  type GithubTeam,
  type VelnorMeta,
} from '@/shared/github'
import type { Document } from '@/shared/records'
import { useDocumentStore, useIntegrationDataStore } from '@/store'
import { namedModals } from '@/ui/namedScreens'
import type { ComponentLoader } from '@/ui/shownComponent'
import { GithubAccountService } from './GithubAccountService'

declare module '@/ui/namedScreens' {
  interface NamedModals {
    /** Shows the issue or pull request `id`. */
    GithubItemModal: ComponentLoader
  }
}

type ItemOrId = GithubItem | string
type Question = {
  [Name in keyof GithubRequests]: ReplyOf<'integrations', Name> extends GithubRestAnswer ? Name : never
}[keyof GithubRequests]

const idOf = (item: ItemOrId) => (typeof item === 'string' ? item : item.id)

/**
 * The issues and pull requests of the open vault. What is fetched arrives in the store, and the answers tell how it
 * went.
 */
export class GithubEntityService extends GithubAccountService {
  getById(id: string): GithubItem | null {
    return useIntegrationDataStore().byId(id) as GithubItem | null
  }

  getIssues(): GithubItem[] {
    return useIntegrationDataStore().byType(Type.ISSUE) as GithubItem[]
  }

  getPullRequests(): GithubItem[] {
    return useIntegrationDataStore().byType(Type.PR) as GithubItem[]
  }

  getTeamIds(): Set<number> {
    return new Set((useIntegrationDataStore().byType(Type.TEAM) as GithubTeam[]).map(({ teamId }) => teamId))
  }

  /** The page that is about the item. */
  getClip(id: string): Document | null {
    return this.context.entities.page.findByClipId(id)
  }

  /** The pages that mention it. */
  getBacklinks(id: string): Document[] {
    return useDocumentStore().byGithubLink(id)
  }

  /** The id for an address at the account's own site. GitHub also leads from an issue's address to a pull request. */
  parseUrl(address: string): string | undefined {
    const id = parseGithubUrl(address, this.site)
    const { repository = '', id: number = '' } = resolveId(id) ?? {}
    return this.getById(getPullRequestId(repository, number))?.id ?? id
  }

  // Fetching

  /** The item as it is now, with its details. It has another id when it has moved, or is of the other kind. */
  async fetchEntityById(itemId: string): Promise<GithubRestAnswer<GithubItem>> {
    const resolved = resolveId(itemId)
    if (!resolved) return { data: null, status: null }
    const asked = { repository: resolved.repository, number: resolved.id }
    const answer = await this.ask(
      resolved.type === Type.PR ? GithubOperation.FETCH_PR : GithubOperation.FETCH_ISSUE,
      asked,
    )
    // Shown at once, without waiting until the database reports it.
    if (answer.data && !this.getById(answer.data.id)) useIntegrationDataStore().indexedDBUpdate(answer.data)
    return answer
  }

  fetchCommitChecks(repository: string, commitId: string, entityId: string) {
    return this.ask(GithubOperation.FETCH_COMMIT_CHECKS, { repository, commitId, entityId })
  }

  fetchCommitStatuses(repository: string, commitId: string, entityId: string) {
    return this.ask(GithubOperation.FETCH_COMMIT_STATUSES, { repository, commitId, entityId })
  }

  fetchTimeline({ id, number }: GithubItem) {
    const asked = { repository: getRepositoryName(id), pullRequestId: String(number), entityId: id }
    return this.ask(GithubOperation.FETCH_TIMELINE, asked)
  }

  /** Posts a comment. Only an answer with `data` means that it was posted. */
  async postComment(item: GithubItem, body: string): Promise<GithubRestAnswer> {
    const asked = { repository: getRepositoryName(item), number: String(item.number), body }
    const answer = await this.ask(GithubOperation.POST_COMMENT, asked)
    // The comment may have been posted although no answer came.
    void this.fetchTimeline(item)
    return answer
  }

  private async ask<Name extends Question>(
    operation: Name,
    asked: Omit<PayloadOf<'integrations', Name>, 'config'>,
  ): Promise<ReplyOf<'integrations', Name>> {
    const config = this.getIntegration()
    const payload = { ...asked, config } as never
    const answer =
      config && (await this.context.serviceRegistry.invoke('integrations', operation, payload).catch(() => null))
    return answer ?? ({ data: null, status: null } as ReplyOf<'integrations', Name>)
  }

  // Marks

  updateVelnorMeta(item: ItemOrId, fields: VelnorMeta): Promise<void> {
    return this.mark([idOf(item)], fields)
  }

  clearNotifications(): Promise<void> {
    const marked = [...this.getIssues(), ...this.getPullRequests()].filter(({ velnorMeta }) => velnorMeta?.notification)
    return this.mark(marked.map(idOf), { notification: false })
  }

  /** Saves only the given marks, since the integrations' worker may be setting another one at the same moment. */
  private async mark(ids: string[], velnorMeta: VelnorMeta): Promise<void> {
    const items = ids.flatMap(id => this.getById(id) ?? [])
    if (!items[0]) return
    const { mutations } = useIntegrationDataStore()
    for (const item of items) mutations.update({ id: item.id, velnorMeta: { ...item.velnorMeta, ...velnorMeta } })
    const entity = items.map(({ id }) => ({ id, velnorMeta }))
    await this.context.workers.database.request('database create bulk', 'integrationsData', items[0].vaultId, {
      entity,
    })
  }

  // Opening

  /** Opens an item that a page mentions: in the panel beside the page if that is open, otherwise in a dialog. */
  openFromPage(itemOrId: ItemOrId, tabId: string, source: string): void {
    const item = this.getById(idOf(itemOrId))
    if (item && !this.context.tabs.showInPanel(tabId, item.type, item.id)) void this.openModal(item, source)
  }

  openModal(itemOrId: ItemOrId, source?: string): Promise<void> | undefined {
    const { modalStack, tracking, utils } = this.context
    const item = this.getById(idOf(itemOrId))
    if (!item || utils.isMobile) return undefined
    const action = isGithubPullRequest(item) ? 'Open Github Pull Request Detail' : 'Open Github Issue Detail'
    if (source) tracking.trackEventV2('Github', { action, source })
    return modalStack.show({ component: namedModals.GithubItemModal, bind: { id: item.id } })
  }

  openInBrowser({ html_url }: GithubItem): void {
    this.openAddress(html_url)
  }

  openRepositoryInBrowser(item: GithubItem): void {
    if (this.getIntegration()) this.openAddress(`${this.site}/${getRepositoryName(item)}`)
  }

  /** For all addresses that came from GitHub, where others have written them. */
  openAddress(address: string | null | undefined): void {
    if (/^(?:https?|mailto):/i.test(address ?? '')) this.context.utils.navigation.openExternalLink(address)
  }
}
