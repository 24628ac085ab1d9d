import { IntegrationsOperation, IntegrationType, TabType } from '@/shared/constants'
import { IntegrationAuthStatus } from '@/shared/integrations'
import {
  fromAnswer,
  LinearOperation,
  type LinearCredentials,
  type LinearIntegrationRecord,
  type LinearViewDefinition,
} from '@/shared/linear'
import type { TabData } from '@/shared/records'
import { useIntegrationDataStore, useIntegrationStore, useVaultStore } from '@/store'
import { reachVault } from '@/store/vault/reachVault'
import type { TrackingActionSource } from '@/tracking'
import { namedModals } from '@/ui/namedScreens'
import type { ComponentLoader } from '@/ui/shownComponent'
import { LinearRecordService } from './LinearRecordService'
import { newViewDefinition, updateDefaultView } from './viewDefinitions'

declare module '@/ui/namedScreens' {
  interface NamedModals {
    LinearTeamPickerModal: ComponentLoader
  }
}

const TEAM_PICKER = 'linear-team-picker'

/** The connection of the open vault to a workspace, with its teams and views. */
export class LinearAccountService extends LinearRecordService {
  /**
   * Connects a workspace. A vault has only one: if it is connected already it gets the new credentials, and another one
   * takes its place.
   */
  async createIntegration({
    credentials,
    vaultId,
  }: {
    credentials: LinearCredentials
    vaultId: string
  }): Promise<void> {
    try {
      const integration = await this.readAccount(newIntegration(vaultId, credentials))
      // The person may have gone on to another vault while signing in.
      await reachVault(vaultId)
      if (useVaultStore().activeVaultId !== vaultId) throw new Error(`Vault ${vaultId} cannot be opened`)
      if (!useIntegrationStore().isLoaded) await useIntegrationStore().refresh()

      const known = this.getIntegration()
      if (known && known.data.organization?.id === integration.data.organization?.id)
        return await this.reconnect(known, integration)
      await this.deleteIntegration()
      await useIntegrationStore().save(integration)
      this.showTeamPicker(true)
      this.context.tracking.trackEventV2('Linear', { action: 'Create' })
    } catch (error) {
      console.error('Linear was not connected', error)
      this.showFailure('Failed to connect Linear. Please try again later.')
    }
  }

  private async readAccount(integration: LinearIntegrationRecord): Promise<LinearIntegrationRecord> {
    const { serviceRegistry } = this.context
    const [myself, organization] = await Promise.all([
      serviceRegistry.invoke('cloudService', LinearOperation.GET_MYSELF, { integration }).then(fromAnswer),
      serviceRegistry.invoke('cloudService', LinearOperation.GET_ORGANIZATION, { integration }).then(fromAnswer),
    ])
    return { ...integration, data: { ...integration.data, myself, organization } }
  }

  /** The account may be another person's in the same workspace, so `myself` is replaced as well. */
  private async reconnect(
    { id, type, vaultId, data: former }: LinearIntegrationRecord,
    { data: { credentials, myself } }: LinearIntegrationRecord,
  ): Promise<void> {
    const data = { ...former, credentials, myself }
    if (data.teams?.length) data.views = updateDefaultView(data, data.teams)
    const state = { authStatus: IntegrationAuthStatus.AUTHORIZED, failure: null, lastRunTimestamp: 0 }
    await useIntegrationStore().save({ id, type, vaultId, data, ...state })
    this.refresh()
    this.context.utils.showMiscNotification('Linear account connected')
    if (!data.teams?.length) this.showTeamPicker(true)
  }

  async deleteIntegration(): Promise<void> {
    const integration = this.getIntegration()
    if (!integration) return
    await this.closeAppTab()
    await useIntegrationStore().delete(integration)
    // Issues from a preview are in the window only, so the database will not report them as deleted.
    useIntegrationDataStore().indexedDBDelete(this.linearIssues.map(({ id }) => id))
    this.context.tracking.trackEventV2('Linear', { action: 'Delete' })
  }

  /** Asks Linear now for what has changed. */
  refresh(): void {
    const { id, vaultId } = this.getIntegration() ?? {}
    if (vaultId) this.context.workers.integrations.emit(IntegrationsOperation.MANUAL_RUN, { vaultId, id })
  }

  /** The database then has the issues of new teams loaded, and removes those of teams that were given up. */
  async selectTeams(teams: string[]): Promise<void> {
    const { data, failure } = this.getIntegration() ?? {}
    if (data) await this.saveData({ teams, views: updateDefaultView(data, teams) })
    // A team that was just given up may be the reason why the last run failed.
    if (failure) this.refresh()
  }

  // Views

  getIntegrationViews(): LinearViewDefinition[] {
    return this.getIntegration()?.data.views ?? []
  }

  getViewDefinition(id: string): LinearViewDefinition | undefined {
    return this.getIntegrationViews().find(view => view.id === id)
  }

  async createNewView(): Promise<LinearViewDefinition | null> {
    const teamId = this.getIntegration()?.data.teams?.[0]
    if (!teamId) return null
    const view = newViewDefinition(teamId)
    await this.saveData({ views: [...this.getIntegrationViews(), view] })
    return view
  }

  updateView(id: string, changes: Partial<LinearViewDefinition>): Promise<void> {
    return this.saveData({
      views: this.getIntegrationViews().map(view => (view.id === id ? { ...view, ...changes } : view)),
    })
  }

  deleteView(id: string): Promise<void> {
    return this.saveData({ views: this.getIntegrationViews().filter(view => view.id !== id) })
  }

  async reloadView(id: string): Promise<void> {
    const loading = this.loadViews([{ id }])
    // Issues that have left the view are found only among the changes.
    this.refresh()
    await loading.catch((error: unknown) => console.warn(`View ${id} is still loading`, error))
  }

  /** Resolves when these views are there, and with them all that was being loaded before. */
  async loadViews(views: { id: string }[]): Promise<void> {
    const integration = this.getIntegration()
    if (!integration) return
    await this.context.serviceRegistry.invoke('integrations', LinearOperation.LOAD_VIEWS_ISSUES, { integration, views })
  }

  private async saveData(changes: Partial<LinearIntegrationRecord['data']>): Promise<void> {
    const integration = this.getIntegration()
    if (!integration) return
    const { id, type, vaultId, data } = integration
    await useIntegrationStore().save({ id, type, vaultId, data: { ...data, ...changes } })
  }

  // Screens

  showTeamPicker(isFirst = false): void {
    const { modalStack } = this.context
    if (modalStack.isOpen(TEAM_PICKER)) return
    void modalStack.show({ name: TEAM_PICKER, component: namedModals.LinearTeamPickerModal, bind: { isFirst } })
  }

  openSettings(source?: TrackingActionSource): void {
    this.context.utils.navigation.openSettings('linear-integration', source)
  }

  newTabConfig(): TabData {
    return { activeTab: this.getIntegrationViews()[0]?.id, collapsedGroups: {} }
  }

  closeAppTab(): Promise<void> {
    return this.context.tabs.closeTabsByFilter(({ type }) => type === TabType.LINEAR_APP)
  }

  showFailure(displayText: string): void {
    this.context.utils.showErrorNotification(displayText)
  }
}

function newIntegration(vaultId: string, credentials: LinearCredentials): LinearIntegrationRecord {
  const now = new Date().toISOString()
  const times = { createdAt: now, updatedAt: now }
  const data = { id: crypto.randomUUID(), vaultId, credentials, views: [], ...times, teams: [] }
  return { id: crypto.randomUUID(), vaultId, type: IntegrationType.LINEAR, data, ...times }
}
