import { RepositoryClient } from '@/bus/database/RepositoryClient'
import type { AppServices } from '@/services'
import { IntegrationType, TabType } from '@/shared/constants'
import {
  enabledProjects,
  siteOf,
  withSiteFirst,
  type ChosenJiraProject,
  type JiraCredentials,
  type JiraIntegrationRecord,
  type JiraUser,
} from '@/shared/jira'
import { useIntegrationDataStore, useIntegrationStore, useVaultStore } from '@/store'
import { reachVault } from '@/store/vault/reachVault'
import type { TrackingActionSource } from '@/tracking'
import { namedModals } from '@/ui/namedScreens'
import MiscNotification from '@/ui/notifications/MiscNotification.vue'
import { JiraRecordService } from './JiraRecordService'

interface JiraConnection {
  credentials: JiraCredentials
  vaultId: string
  redirect?: boolean
}

const PROJECTS_MODAL = 'jira-projects'

/** The connection of the open vault to a Jira site, with its projects. */
export class JiraAccountService extends JiraRecordService {
  constructor(protected readonly context: AppServices) {
    super()
  }

  /** Connects an account. If it is connected already it gets the new credentials; another one takes its place. */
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
    if (!record || !siteOf(record)) return this.refuse('Error connecting account')
    // The person may have gone on to another vault while signing in.
    await reachVault(vaultId)
    if (vaultId !== useVaultStore().activeVaultId) return this.refuse('Error connecting account')
    // While these are not loaded, the same account would look like another one, and the choice of projects would be
    // lost.
    for (const store of [useIntegrationStore(), useIntegrationDataStore()]) if (!store.isLoaded) await store.refresh()

    const existing = this.getIntegration()
    const known = siteOf(existing)
    const connected = withSiteFirst(record, known)
    const account = await this.fetchUser(connected)
    if (!account) return this.refuse('Error connecting account')
    const isSame = this.getMyself()?.accountId === account.accountId && known?.id === siteOf(connected)?.id
    if (existing && isSame) return this.reauthorize(existing, connected, connection)

    await this.deleteIntegration()
    const { id, type, data, authStatus } = connected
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
    // A project that was just given up may be the reason why the last run failed.
    if (integration.failure) void this.refresh()
  }

  /**
   * Saves these fields alone, since the stored record may have newer tokens than the window. With a client id of its
   * own, the change is reported back to the window as if another device had made it.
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

  // Screens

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
