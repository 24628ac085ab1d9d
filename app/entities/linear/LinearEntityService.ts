/*
 * Asks Linear for issues, sends changes of their fields, and opens them in a modal, the browser or
 * a page. An issue that is looked up goes into the window's store through showMissing, and later
 * parts of it through show. The public update methods all end in the private update, which hands
 * the field to IssueChanges; that in turn reads, shows and sends through the three callbacks it
 * gets here. Requests to Linear need a connected workspace and fail without one.
 */
import { RepositoryClient } from '@/bus/database/RepositoryClient'
import { PageStatus, TabType } from '@/shared/constants'
import type * as linear from '@/shared/linear'
import { fromAnswer, LinearOperation, parseId, remoteIdOf } from '@/shared/linear'
import { useIntegrationDataStore } from '@/store'
import type { TrackingActionSource } from '@/tracking'
import { namedModals } from '@/ui/namedScreens'
import type { ComponentLoader } from '@/ui/shownComponent'
import type { DeserializedIssue } from './DeserializedIssue'
import { IssueChanges, type FieldValue, type IssueField } from './IssueChanges'
import { LinearAccountService } from './LinearAccountService'

declare module '@/ui/namedScreens' {
  interface NamedModals {
    /** Shows the issue `id`. */
    LinearIssueModal: ComponentLoader
  }
}

type Identified = { id: string }

/** The Linear issues of the open vault: fetching, changing and opening them. */
export class LinearEntityService extends LinearAccountService {
  /**
   * One instance serves all changes, because it remembers which are still under way for each issue
   * and field. With a new one per change, two quick changes would no longer wait for each other.
   */
  private readonly changes = new IssueChanges({
    // An issue that is not in the store reads as undefined, and IssueChanges then sends nothing
    // and reports no failure. Null, as for an issue without assignee, is a normal value and can be
    // changed.
    read: (id, field) => this.getById(id)?.[field],
    show: (id, field, value) => this.show(id, { [field]: value }),
    send: (id, update) => this.updateIssue(id, update),
  })

  // Fetching. All of these fail when Linear does not answer.

  /** Stores it with its parent and its sub-issues. Null when Linear has none. */
  fetchIssue(issueId: string): Promise<linear.LinearIssueRecord | null> {
    return this.lookUp({ issueId })
  }

  fetchIssueByIdentifier(identifier: string): Promise<linear.LinearIssueRecord | null> {
    return this.lookUp({ identifier })
  }

  /** The same identifier in another workspace is another issue. */
  async findByAddress(identifier: string, url: string): Promise<linear.LinearIssueRecord | null> {
    // Linear is asked only when the store has no issue with this identifier.
    const issue = this.getByIdentifier(identifier) ?? (await this.fetchIssueByIdentifier(identifier))
    // Takes the part of the path after the host in lower case, so that Acme and acme count as one
    // workspace.
    const workspaceOf = (address: string) => /linear\.app\/([^/]+)/i.exec(address)?.[1]?.toLowerCase()
    // An empty url skips the comparison, and the identifier alone decides.
    return issue && (!url || workspaceOf(issue.url) === workspaceOf(url)) ? issue : null
  }

  private async lookUp(lookup: linear.LinearIssueLookup): Promise<linear.LinearIssueRecord | null> {
    const asked = { ...lookup, integration: this.requireIntegration() }
    const issue = fromAnswer(
      await this.context.serviceRegistry.invoke('integrations', LinearOperation.GET_ISSUE, asked),
    )
    // Only an answer without an issue leads to archiving. An error thrown above leaves the stored
    // record as it was.
    if (issue) this.showMissing([issue])
    else await this.archive(lookup)
    return issue
  }

  /** What Linear no longer finds leaves the views. The record stays, for the pages that name it. */
  private async archive({ issueId, identifier }: linear.LinearIssueLookup): Promise<void> {
    // The callers here give either issueId or identifier. The other is undefined and matches
    // nothing.
    const known = this.linearIssues.find(issue => remoteIdOf(issue.id) === issueId || issue.identifier === identifier)
    // A record that is archived already keeps its first date.
    if (!known || known.archivedAt) return
    await useIntegrationDataStore().update({ id: known.id, archivedAt: new Date().toISOString() })
  }

  /** The description as markdown. The window's own records come without it. */
  async readMarkdown(id: string): Promise<string> {
    const { vaultId = '' } = this.getIntegration() ?? {}
    const table = new RepositoryClient<linear.LinearIssueRecord>(this.context.workers.database, 'integrationsData')
    // A missing record and a missing description both give an empty string.
    return (await table.retrieve(vaultId, id))?.mdContent ?? ''
  }

  async fetchCommentsAndHistory(id: string): Promise<void> {
    // Linear is asked with its own id and the team's, both taken out of the record's id. The store
    // needs the whole id again below.
    const { id: issueId, teamId = '' } = parseId(id)
    const asked = { integration: this.requireIntegration(), issueId, teamId }
    const answer = await this.context.serviceRegistry.invoke(
      'integrations',
      LinearOperation.GET_COMMENTS_AND_HISTORY,
      asked,
    )
    const { comments, history, signedFiles } = fromAnswer(answer)
    this.show(id, { comments, history, signedFiles })
  }

  /**
   * The issues are only returned. Until they are passed to showMissing, getById does not find
   * them.
   */
  async fetchPreview(view: linear.LinearViewDefinition): Promise<linear.LinearIssueRecord[]> {
    const asked = { integration: this.requireIntegration(), view }
    return fromAnswer(
      await this.context.serviceRegistry.invoke('integrations', LinearOperation.GET_VIEW_PREVIEW_ISSUES, asked),
    )
  }

  /** Lets the window know issues that it does not have. Nothing is saved. */
  showMissing(issues: linear.LinearIssueRecord[]): void {
    // Stored issues are left out, so a fetched copy cannot overwrite a change that is shown but
    // not yet answered.
    useIntegrationDataStore().indexedDBUpdate(issues.filter(({ id }) => !this.getById(id)))
  }

  private show(id: string, fields: Partial<linear.LinearIssueRecord>): void {
    // The issue may have left the store while a request was running; then there is nothing to
    // update. The id stands last so that no field can replace it.
    if (this.getById(id)) useIntegrationDataStore().mutations.update({ ...fields, id })
  }

  /**
   * Its callers are async, so the error reaches their callers as a rejected promise.
   */
  private requireIntegration(): linear.LinearIntegrationRecord {
    const integration = this.getIntegration()
    if (!integration) throw new Error('Linear is not connected')
    return integration
  }

  // Changing

  updateState(issue: Identified, state: Identified): Promise<void> {
    return this.update(issue, 'state', state.id)
  }

  updatePriority(issue: Identified, priority: Identified): Promise<void> {
    return this.update(issue, 'priority', priority.id)
  }

  updateAssignee(issue: Identified, user?: Identified | null): Promise<void> {
    // No user becomes null, which is sent as an assigneeId of null. Project and cycle are cleared
    // in the same way.
    return this.update(issue, 'assignee', user?.id ?? null)
  }

  updateProject(issue: Identified, project?: Identified | null): Promise<void> {
    return this.update(issue, 'project', project?.id ?? null)
  }

  updateCycle(issue: Identified, cycle?: Identified | null): Promise<void> {
    return this.update(issue, 'cycle', cycle?.id ?? null)
  }

  /** Labels that have no record here were not offered, so nobody has taken them away: they stay. */
  updateLabels(issue: Identified, labels: Identified[]): Promise<void> {
    // If the issue has labels a and x, x has no record and only b is chosen, the new value is x
    // and b. IssueChanges then sends b as added and a as removed; without this line x would be
    // removed too.
    const unknown = this.getById(issue.id)?.labels.filter(id => !this.getById(id)) ?? []
    return this.update(issue, 'labels', [...unknown, ...labels.map(({ id }) => id)])
  }

  /**
   * Resolves once Linear has answered, also after a refusal: the notice is the only sign of it,
   * and callers get no error.
   */
  private async update({ id }: Identified, field: IssueField, value: FieldValue): Promise<void> {
    if (!(await this.changes.change(id, field, value)))
      this.showFailure(`Failed to update ${field}. Please try again later.`)
  }

  private async updateIssue(id: string, payload: linear.LinearIssueUpdate): Promise<boolean> {
    const asked = { integration: this.requireIntegration(), issueId: remoteIdOf(id), payload }
    // Anything but true counts as a refusal. A rejected call or a missing connection is not caught
    // here, since IssueChanges turns both into false.
    return (await this.context.serviceRegistry.invoke('integrations', LinearOperation.UPDATE_ISSUE, asked)) === true
  }

  // Opening

  openModal(id: string, source?: string): void {
    const { modalStack, tracking } = this.context
    // The modal gets just the id, so the issue has to be in the store before this is called.
    if (!this.getById(id)) return
    tracking.trackEventV2('Linear', {
      action: 'Open Linear Issue Detail',
      source,
    })
    void modalStack.show({ component: namedModals.LinearIssueModal, bind: { id } })
  }

  /** For all addresses that came from Linear or stand in a page, where others may have written them. */
  openAddress(address: string): void {
    // Addresses with another scheme, or with none, are ignored without a notice.
    if (/^(?:https?|mailto):/i.test(address)) this.context.utils.navigation.openExternalLink(address)
  }

  openInBrowser({ url }: DeserializedIssue, source: TrackingActionSource): void {
    this.openAddress(url)
    this.context.tracking.trackEventV2('Linear', { action: 'Open In Browser', source })
  }

  /** Opens the page that is about the issue, a new one if there is none. */
  async openClip(issue: DeserializedIssue): Promise<void> {
    const { modalStack, tabs, utils } = this.context
    await modalStack.hideAll()
    // The page is found by the clip that createPageFromEntity sets, so opening the same issue
    // again leads to the same page.
    const page = this.getClip(issue.id) ?? (await this.createPageFromEntity(issue))
    if (utils.isMobile) return utils.navigation.openPageOnMobile(page.id)
    await tabs.openTab(tabs.createNewTabObject(page.id, TabType.DOCUMENT))
  }

  private async createPageFromEntity({ id, identifier, title, state }: DeserializedIssue): Promise<Identified> {
    const { entities, tracking } = this.context
    const page = await entities.page.create({
      pageStatus: linearStateToPageStatus(state),
      title: `${identifier} ${title}`,
      clip: id,
    })
    tracking.trackEvent('document', { action: 'add-clip', type: parseId(id).type, entity_id: page.id })
    return page
  }
}

function linearStateToPageStatus(state?: linear.LinearStateRecord): PageStatus {
  if (state?.type === 'completed' || state?.type === 'canceled') return PageStatus.DONE
  return state?.type === 'started' ? PageStatus.IN_PROGRESS : PageStatus.TODO
}
