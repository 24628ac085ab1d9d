import { RepositoryClient } from '@/bus/database/RepositoryClient'
import type { AppServices } from '@/services'
import { IntegrationType, TabType } from '@/shared/constants'
import {
  enabledProjects,
  getCredentials,
  jiraApiOf,
  JiraEntityType,
  jiraIssueUrlPattern,
  siteOf,
  usesJiraProxy,
  type ChosenJiraProject,
  type JiraComment,
  type JiraCredentials,
  type JiraIntegrationRecord,
  type JiraIssueRecord,
  type JiraUser,
} from '@/shared/jira'
import { useIntegrationDataStore, useIntegrationStore, useUserStore, useVaultStore } from '@/store'
import { reachVault } from '@/store/vault/reachVault'
import type { TrackingActionSource } from '@/tracking'
import { namedModals } from '@/ui/namedScreens'
import MiscNotification from '@/ui/notifications/MiscNotification.vue'
import { JiraRecords } from './JiraRecords'

export interface JiraConnection {
  credentials: JiraCredentials
  vaultId: string
  redirect?: boolean
}

const PROJECTS_MODAL = 'jira-projects'

/** The vault's Jira account, and what screens do with it. */
export class JiraEntityService extends JiraRecords {
  constructor(private readonly context: AppServices) {
    super()
  }

  // The account

  /** Also for an account that is connected again, and for another one in its place. */
  async createIntegration(connection: JiraConnection): Promise<void> {
    const { vaultId, credentials } = connection
    const now = new Date().toISOString()
    const record = await this.context.serviceRegistry.invoke(
      'cloudService',
      'jira integration initialize integration',
      {
        id: crypto.randomUUID(),
        vaultId,
        type: IntegrationType.JIRA,
        data: { id: crypto.randomUUID(), vaultId, credentials, projects: [], myself: {} },
        authStatus: 'authorized',
        createdAt: now,
        updatedAt: now,
      },
    )
    const account = record && siteOf(record) && (await this.fetchUser(record))
    if (!record || !account) return this.refuse('Error connecting account')
    // The person may have gone on to another vault while signing in.
    await reachVault(vaultId)
    if (vaultId !== useVaultStore().activeVaultId) return this.refuse('Error connecting account')
    // An account that seems to be another one costs the choice of projects.
    for (const store of [useIntegrationStore(), useIntegrationDataStore()]) if (!store.isLoaded) await store.refresh()

    const existing = this.getIntegration()
    const isSame = this.getMyself()?.accountId === account.accountId && siteOf(existing)?.id === siteOf(record)?.id
    if (existing && isSame) return this.reauthorize(existing, record, connection)

    await this.deleteIntegration()
    const { id, type, data, authStatus } = record
    await useIntegrationStore().save({ id, vaultId, type, data, authStatus, createdAt: now, updatedAt: now })
    this.fullRefresh()
    this.context.tracking.trackEventV2('Jira', { action: 'Create' })
  }

  private async reauthorize(
    existing: JiraIntegrationRecord,
    { data }: JiraIntegrationRecord,
    { redirect }: JiraConnection,
  ) {
    const { credentials, clouds, cloudUrl } = data ?? {}
    await this.saveFields(existing, { data: { credentials, clouds, cloudUrl }, authStatus: 'authorized' })
    this.fullRefresh()
    await this.context.modalStack.hideAll()
    if (redirect) await this.openJiraTab()
    this.context.notification.show({ component: MiscNotification, bind: { displayText: 'Jira account connected' } })
  }

  private async fetchUser(integration: JiraIntegrationRecord): Promise<JiraUser | null> {
    const answer = await this.context.serviceRegistry
      .invoke('cloudService', 'jira integration get myself', { integration })
      .catch(() => null)
    return answer?.data?.accountId ? answer.data : null
  }

  async chooseProjects(integration: JiraIntegrationRecord, projects: ChosenJiraProject[]): Promise<void> {
    await this.saveFields(integration, { data: { projects } })
    // One that is no longer chosen may be why the last run failed.
    if (integration.failure) void this.refresh()
  }

  /**
   * The database joins them with the stored record, whose tokens may be newer than the window's. Under a client id of
   * its own the result comes back to the store.
   */
  private saveFields({ id, vaultId }: JiraIntegrationRecord, fields: Partial<JiraIntegrationRecord>) {
    return new RepositoryClient(this.context.workers.database, 'integrations').save(
      vaultId,
      { ...fields, id },
      { clientId: crypto.randomUUID() },
    )
  }

  fullRefresh(): void {
    const config = this.getIntegration()
    if (config) this.context.workers.integrations.emit('jira integration get metadata', { config })
  }

  /** Asks Jira now for what has changed. Resolves when that is there, or is taking long. */
  async refresh(): Promise<void> {
    await Promise.allSettled(
      this.getIntegrations().map(config =>
        this.context.serviceRegistry.invoke('integrations', 'jira integration initialize', {
          projects: enabledProjects(config),
          config,
          initial: false,
        }),
      ),
    )
  }

  async deleteIntegration(): Promise<void> {
    const integration = this.getIntegration()
    if (!integration) return
    await this.closeJiraTab()
    await useIntegrationStore().delete(integration)
    this.context.tracking.trackEventV2('Jira', { action: 'Delete' })
  }

  // Issues

  /** Null when Jira says that there is no such issue; nothing when it was not asked, or gave no answer. */
  async fetchIssue(
    project: ChosenJiraProject | undefined,
    key: string,
    skipIfKnown = true,
  ): Promise<JiraIssueRecord | null | undefined> {
    const integration = this.getIntegration()
    if (!integration || !project || (skipIfKnown && this.getByKey(key))) return undefined
    const options = {
      fetchUsers: !this.getUsers(project.id).some(({ isAssignable }) => isAssignable !== false),
      fetchStatuses: this.getStatuses(project.id).length === 0,
    }
    const answer = await this.context.serviceRegistry
      .invoke('integrations', 'jira integration get issue', { integration, project, key, options })
      .catch(() => null)
    const known = this.getByKey(key)
    // Jira finds one that was moved by its former key, too.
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

  /** The links to issues of the integration's sites, each with the key as its first group. */
  getJiraMatch(text: string): RegExpExecArray[] {
    const sites = this.getIntegration()?.data?.clouds ?? []
    const links = [...text.matchAll(new RegExp(jiraIssueUrlPattern, 'g'))]
    return links.filter(([link]) => sites.some(({ url }) => link.startsWith(`${url}/`)))
  }

  // Pictures. Their addresses hold tokens, and are for use within the window alone.

  getJiraAvatarUrl(address: string): string {
    const [, avatar, query = ''] = /\/universal_avatar\/view\/(type\/\w+\/avatar\/\d+)(?:\?(.*))?$/.exec(address) ?? []
    return avatar ? `${this.mediaAddress(`2/universal_avatar/view/${avatar}`)}&${query}` : address
  }

  getJiraAttachmentUrl(id: string, thumbnail = true): string {
    return this.mediaAddress(`3/attachment/${thumbnail ? 'thumbnail' : 'content'}/${encodeURIComponent(id)}`)
  }

  /** For the system's browser, where the person is signed in to the site. */
  getSiteAttachmentUrl(id: string): string {
    return `${siteOf(this.getIntegration())?.url}/rest/api/3/attachment/content/${encodeURIComponent(id)}`
  }

  private mediaAddress(path: string): string {
    const { config } = this.context
    const integration = this.getIntegration()
    const token = getCredentials(integration)?.accessToken ?? ''
    const query = usesJiraProxy(config)
      ? `token=${useUserStore().credentials?.accessToken}&accessToken=${token}`
      : `token=${token}`
    return `${jiraApiOf(config)}/ex/jira/${siteOf(integration)?.id}/rest/api/${path}?${query}`
  }

  // Screens

  /** From a page, whose tab may have the panel open. */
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

  manageIntegration(integrationId: string): void {
    const { modalStack } = this.context
    if (modalStack.isOpen(PROJECTS_MODAL)) return
    void modalStack.show({
      name: PROJECTS_MODAL,
      component: namedModals.JiraIntegrationSettingsModal,
      bind: { integrationId },
    })
  }

  openSettings(source?: TrackingActionSource): void {
    this.context.utils.navigation.openSettings('jira-integration', source)
  }

  openJiraTab(): Promise<void> {
    const { tabs } = this.context
    return tabs.openTab(tabs.createNewTabObject(TabType.JIRA_APP, TabType.JIRA_APP))
  }

  closeJiraTab(): Promise<void> {
    return this.context.tabs.closeTabsByFilter(({ type }) => type === TabType.JIRA_APP)
  }

  private refuse(displayText: string): void {
    this.context.utils.showErrorNotification(displayText)
  }
}
