import type { AppServices } from '@/services'
import { IntegrationsOperation, IntegrationType, TabType } from '@/shared/constants'
import {
  describeGithubFailure,
  ENTERPRISE_API_PATH,
  GITHUB_WEB_URL,
  GithubIntegrationDataType as Type,
  GithubLoadingState,
  GithubOperation,
  type GithubAccountIntegration,
  type GithubList,
  type GithubOrganization,
  type GithubRepository,
  type GithubRestAnswer,
  type GithubUser,
} from '@/shared/github'
import { IntegrationAuthStatus } from '@/shared/integrations'
import { useIntegrationDataStore, useIntegrationStore, useVaultStore } from '@/store'
import { reachVault } from '@/store/vault/reachVault'
import type { TrackingActionSource } from '@/tracking'
import { namedModals } from '@/ui/namedScreens'
import type { ComponentLoader } from '@/ui/shownComponent'

declare module '@/ui/namedScreens' {
  interface NamedModals {
    GithubRepositorySelectorModal: ComponentLoader
    DeleteGithubIntegrationModal: ComponentLoader
  }
}

export interface GithubConnectRequest {
  accessToken: string
  vaultId: string
  /** An account that is connected again opens its tab. */
  redirect?: boolean
  /** The web address of an Enterprise server. */
  baseUrl?: string
}

const DELETE_MODAL = 'delete-github-integration'
const SELECTOR_MODAL = 'github-repository-selector-modal'

/** The GitHub account of the open vault, and its repositories. */
export class GithubAccountService {
  constructor(protected readonly context: AppServices) {}

  getIntegration(): GithubAccountIntegration | null {
    return (useIntegrationStore().byType(IntegrationType.GITHUB)[0] as GithubAccountIntegration | undefined) ?? null
  }

  get isAuthorized(): boolean {
    return this.getIntegration()?.authStatus !== IntegrationAuthStatus.UNAUTHORIZED
  }

  getUser(): GithubUser | null {
    return this.getIntegration()?.data.account ?? null
  }

  /** The address of the site that has the account's repositories. */
  get site(): string {
    return this.getIntegration()?.data.baseUrl?.replace(ENTERPRISE_API_PATH, '') ?? GITHUB_WEB_URL
  }

  // Connecting

  /** False when the account could not be read, or not be saved. The person has been told. */
  async createIntegration({ accessToken, vaultId, redirect, baseUrl: site }: GithubConnectRequest): Promise<boolean> {
    const baseUrl = site && site + ENTERPRISE_API_PATH
    const answer = await this.fetchUser(accessToken, baseUrl)
    if (!answer.data) return this.tellFailure(describeGithubFailure(answer))
    const { id, login, avatar_url } = answer.data
    const access = { credentials: accessToken, account: { id, login, avatar_url }, ...(baseUrl && { baseUrl }) }

    try {
      // The person may have gone on to another vault while signing in.
      await reachVault(vaultId)
      if (useVaultStore().activeVaultId !== vaultId) return this.tellFailure('Its vault cannot be opened.')
      if (!useIntegrationStore().isLoaded) await useIntegrationStore().refresh()

      const known = this.getIntegration()
      const isKnown = known?.data.account.id === id && withoutScheme(known.data.baseUrl) === withoutScheme(baseUrl)
      if (isKnown) await this.reauthorize(known, access, redirect)
      else await this.replaceAccount(vaultId, { ...access, repositories: [] })
    } catch (error) {
      console.error('The GitHub account was not saved', error)
      return this.tellFailure('It could not be saved.')
    }
    this.context.utils.showMiscNotification('Github account connected')
    return true
  }

  /** Connects an account by a personal access token. Without an address it is one at the public site. */
  async connectEnterprise(url: string, token: string): Promise<boolean> {
    const address = url.trim().replace(/(?<!\/)\/+$/, '')
    const site = address ? address.replace(/^(?!https?:\/\/)/i, 'https://') : undefined
    const [vaultId, accessToken] = [useVaultStore().activeVaultId ?? '', token.trim()]
    return this.createIntegration({ accessToken, vaultId, baseUrl: site && (await this.safest(site, accessToken)) })
  }

  /**
   * Takes https if the server has it, even if the person typed "http". Many servers redirect from one to the other:
   * others could then read the token on the way, and the second request would come without it.
   */
  private async safest(site: string, accessToken: string): Promise<string> {
    const secure = site.replace(/^http:/i, 'https:')
    if (secure === site) return site
    const { data, status } = await this.fetchUser(accessToken, secure + ENTERPRISE_API_PATH)
    return data || status === 401 ? secure : site
  }

  private async fetchUser(accessToken: string, baseUrl?: string): Promise<GithubRestAnswer<GithubUser>> {
    const request = { url: 'GET /user', accessToken, baseUrl, cache: false }
    const answer = await this.context.serviceRegistry
      .invoke('cloudService', GithubOperation.REQUEST, request)
      .catch(() => null)
    const user = answer?.data as Partial<GithubUser> | null | undefined
    return { status: null, ...answer, data: user?.login ? (user as GithubUser) : null }
  }

  private async replaceAccount(vaultId: string, data: GithubAccountIntegration['data']): Promise<void> {
    await this.delete(false)
    const { NOT_STARTED } = GithubLoadingState
    const integration: GithubAccountIntegration = {
      id: crypto.randomUUID(),
      type: IntegrationType.GITHUB,
      vaultId,
      data,
      authStatus: IntegrationAuthStatus.AUTHORIZED,
      loading: { organizations: NOT_STARTED, teams: NOT_STARTED, repositories: NOT_STARTED },
    }
    await useIntegrationStore().save(integration)
    this.openRepositorySelector(true)
    this.context.tracking.trackEventV2('Github', { action: 'Create' })
  }

  private async reauthorize(
    { id, type, vaultId, data }: GithubAccountIntegration,
    access: object,
    redirect?: boolean,
  ): Promise<void> {
    const state = { authStatus: IntegrationAuthStatus.AUTHORIZED, lastRunTimestamp: 0, failure: null }
    await useIntegrationStore().save({ id, type, vaultId, data: { ...data, ...access }, ...state })
    await this.context.modalStack.hideAll()
    if (redirect) await this.openGithubTab()
    this.refresh()
  }

  private tellFailure(reason: string): false {
    this.context.utils.showErrorNotification('Error connecting account', { description: reason })
    return false
  }

  async delete(confirm = true): Promise<void> {
    const { modalStack, tracking } = this.context
    const integration = this.getIntegration()
    if (!integration) return
    if (!confirm) {
      await this.closeGithubTab()
      return useIntegrationStore().delete(integration)
    }
    const remove = async () => {
      await Promise.all([modalStack.hide(DELETE_MODAL), this.delete(false)])
      tracking.trackEventV2('Github', { action: 'Delete' })
    }
    await modalStack.show({ name: DELETE_MODAL, component: namedModals.DeleteGithubIntegrationModal, on: { remove } })
  }

  // Repositories

  getRepositories(): GithubRepository[] {
    return useIntegrationDataStore().byType(Type.REPOSITORY) as GithubRepository[]
  }

  getRepositoryById(id: string): GithubRepository | null {
    return useIntegrationDataStore().byId(id) as GithubRepository | null
  }

  getOrganizations(): GithubOrganization[] {
    return useIntegrationDataStore().byType(Type.ORGANIZATION) as GithubOrganization[]
  }

  loadingStateOf(list: GithubList): GithubLoadingState | undefined {
    return this.getIntegration()?.loading?.[list]
  }

  /** Organisations, repositories and teams. They arrive in the store. */
  loadUserLists(): void {
    const config = this.getIntegration()
    const { LOAD_ORGANIZATIONS, LOAD_REPOSITORIES, LOAD_TEAMS } = GithubOperation
    for (const operation of [LOAD_ORGANIZATIONS, LOAD_REPOSITORIES, LOAD_TEAMS]) {
      if (config) this.context.workers.integrations.emit(operation, { config })
    }
  }

  /** The database then has new repositories loaded, and removes those that were given up. */
  async setSyncedRepositories(repositories: string[]): Promise<void> {
    const integration = this.getIntegration()
    if (!integration) return
    const { id, type, vaultId, data, failure } = integration
    await useIntegrationStore().save({ id, type, vaultId, data: { ...data, repositories } })
    // A repository that was just given up may be the reason why the last run failed.
    if (failure) this.refresh()
  }

  refresh(): void {
    const { id, vaultId } = this.getIntegration() ?? {}
    if (vaultId) this.context.workers.integrations.emit(IntegrationsOperation.MANUAL_RUN, { vaultId, id })
  }

  // Screens

  openRepositorySelector(initialSync = false): void {
    const component = namedModals.GithubRepositorySelectorModal
    void this.context.modalStack.show({ name: SELECTOR_MODAL, component, bind: { initialSync } })
  }

  openSettings(source?: TrackingActionSource): void {
    this.context.utils.navigation.openSettings('github-integration', source)
  }

  openGithubTab(): Promise<void> {
    const { tabs } = this.context
    return tabs.openTab(tabs.createNewTabObject(TabType.GITHUB_APP, TabType.GITHUB_APP))
  }

  closeGithubTab(): Promise<void> {
    return this.context.tabs.closeTabsByFilter(({ type }) => type === TabType.GITHUB_APP)
  }
}

function withoutScheme(address = ''): string {
  return address.replace(/^https?:/i, '')
}
