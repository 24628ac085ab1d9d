import { toDataUrl } from '@/shared/bytes'
import { longestTransfer } from '@/shared/cloud/contract'
import {
  attachmentIdOf,
  JiraEntityType,
  jiraIssueUrlPattern,
  siteOf,
  type ChosenJiraProject,
  type JiraComment,
  type JiraIssueRecord,
} from '@/shared/jira'
import { useIntegrationDataStore } from '@/store'
import type { TrackingActionSource } from '@/tracking'
import { namedModals } from '@/ui/namedScreens'
import { JiraAccountService } from './JiraAccountService'

/** The Jira issues of the open vault: fetching, showing and opening them. */
export class JiraEntityService extends JiraAccountService {
  private readonly avatars = new Map<string, Promise<string | null>>()

  // Fetching

  /**
   * Answers null if Jira has no such issue, and undefined if Jira was not asked or gave no answer. Jira also finds an
   * issue by the former key of its project, which is not known here.
   */
  async fetchIssue(
    project: ChosenJiraProject | undefined,
    key: string,
    skipIfKnown = true,
  ): Promise<JiraIssueRecord | null | undefined> {
    const integration = this.getIntegration()
    if (!integration || (skipIfKnown && this.getByKey(key))) return undefined
    const options = {
      fetchUsers: project && !this.getUsers(project.id).some(({ isAssignable }) => isAssignable !== false),
      fetchStatuses: project && this.getStatuses(project.id).length === 0,
    }
    const answer = await this.context.serviceRegistry
      .invoke('integrations', 'jira integration get issue', { integration, project, key, options })
      .catch(() => null)
    const known = this.getByKey(key)
    // Jira also finds an issue by the key that it had before it was moved to another project. The record with that key
    // is out of date then.
    if (known && answer?.issue !== undefined && answer.issue?.id !== known.id)
      await useIntegrationDataStore().update({ id: known.id, isGone: true })
    return answer?.issue
  }

  /** The newest first; null when they could not be read. */
  async getIssueComments(key: string): Promise<(JiraComment & { link: string })[] | null> {
    const integration = this.getIntegration()
    if (!integration) return null
    const answer = await this.context.serviceRegistry
      .invoke('integrations', 'jira integration get comments', { integration, key })
      .catch(() => null)
    if (!answer?.comments) return null
    return answer.comments
      .map(comment => ({
        ...comment,
        link: `${siteOf(integration)?.url}/browse/${key}?focusedCommentId=${comment.id}`,
      }))
      .sort((a, b) => Date.parse(b.created) - Date.parse(a.created))
  }

  async dismissNotification({ id }: { id: string }): Promise<void> {
    if (this.getById(id)?.notification) await useIntegrationDataStore().update({ id, notification: false })
  }

  /** The links to issues of the connected site, each with the key as its first group. */
  getJiraMatch(text: string): RegExpExecArray[] {
    if (!this.getIntegration()) return []
    return [...text.matchAll(new RegExp(jiraIssueUrlPattern, 'g'))].filter(([link]) => this.isOnSite(link))
  }

  // Pictures and films, which Jira gives only to the account. No address of them ever holds a token: addresses are seen,
  // copied and saved.

  /** For the system's browser, where the person is signed in to the site. */
  getSiteAttachmentUrl(id: string): string {
    return `${siteOf(this.getIntegration())?.url}/rest/api/3/attachment/content/${encodeURIComponent(id)}`
  }

  /** What can be shown in place of an attachment's address, whoever wrote that; undefined for any other address. */
  loadAddress(address: string, thumbnail = false): Promise<string | null> | undefined {
    const id = attachmentIdOf(address, siteOf(this.getIntegration()))
    return id === undefined ? undefined : this.loadAttachment(id, thumbnail)
  }

  loadAttachment(id: string, thumbnail = false): Promise<string | null> {
    return this.loadMedia(`3/attachment/${thumbnail ? 'thumbnail' : 'content'}/${encodeURIComponent(id)}`)
  }

  /** The icon of a kind of issue. A list shows few different ones, and each of them often. */
  loadAvatar(address: string): Promise<string | null> {
    const [, avatar] = /\/universal_avatar\/view\/(type\/\w+\/avatar\/\d+(?:\?.*)?)$/.exec(address) ?? []
    if (!avatar) return Promise.resolve(address)
    const known = this.avatars.get(address) ?? this.loadMedia(`2/universal_avatar/view/${avatar}`)
    this.avatars.set(address, known)
    void known.then(found => found ?? this.avatars.delete(address))
    return known
  }

  /** A picture holds its own bytes, so that it can be copied. A film does not: whoever shows it lets go of its address. */
  private async loadMedia(path: string): Promise<string | null> {
    const integration = this.getIntegration()
    if (!integration) return null
    const file = await this.context.serviceRegistry
      .invoke('cloudService', 'jira integration get media', { integration, path }, longestTransfer)
      .catch(() => null)
    // A worker that has nothing answers an empty object.
    if (!(file instanceof Blob)) return null
    return file.type.startsWith('image/') ? toDataUrl(file) : URL.createObjectURL(file)
  }

  // Opening

  /** Opens an issue that a page mentions: in the panel beside the page if that is open, otherwise in a dialog. */
  openFromPage(issueId: string | undefined, tabId: string, source: TrackingActionSource): void {
    const issue = this.getIssueById(issueId)
    if (issue && !this.context.tabs.showInPanel(tabId, JiraEntityType.ISSUE, issue.id)) this.openModal(issue, source)
  }

  openModal(issue: { id: string } | string | undefined, source?: TrackingActionSource): void {
    const { modalStack, tracking, utils } = this.context
    const entity = this.getIssueById(typeof issue === 'string' ? issue : issue?.id)
    if (!entity || utils.isMobile) return
    void modalStack
      .show({ component: namedModals.JiraIssueModal, bind: { entity } })
      .then(() => this.dismissNotification(entity))
    if (source) tracking.trackEventV2('Jira', { action: 'Open Jira Issue Detail', source })
  }
}
