import type { AppServices } from '@/services'
import { apiRoot, connectionTicketPath } from '@/shared/cloud/contract'
import { IntegrationType } from '@/shared/constants'
import { runsInBrowser } from '@/shared/platform'
import { useUserStore } from '@/store'
import { expectConnection } from '@/store/root/connectIntegration'
import type { Tracker } from './trackers'

export type ConnectKind = Tracker | typeof IntegrationType.GOOGLE_CALENDAR

const popupNames: Record<ConnectKind, string> = {
  jira: 'velnorJiraIntegration',
  github: 'velnorGithubIntegration',
  linear: 'velnorLinearIntegration',
  google_calendar: 'velnorGoogleCalendarIntegration',
}
/** The system's browser does not tell when a person gives up, so this is how long they are waited for. */
const WAIT_FOR_BROWSER = 30_000
const WAIT_FOR_VAULT = 20_000

/**
 * Sends the person to a service, to connect an account to the vault. The result comes by itself (see
 * `connectIntegration`). Resolves when the sign-in is closed, or may have been given up.
 */
export async function startConnecting(
  services: AppServices,
  kind: ConnectKind,
  vaultId: string,
  isInSettings = false,
): Promise<void> {
  const { cloudService, config, utils } = services
  if (!useUserStore().credentials?.accessToken) return utils.showErrorNotification('Sign in to connect an account')

  await whenVaultIsSent(services, vaultId)
  const { data } = await cloudService.http.request<{ ticket: string }>('POST', connectionTicketPath)
  if (!data?.ticket) return utils.showErrorNotification('The account could not be connected. Try again later.')
  const address = authorizeAddress(services, kind, vaultId, data.ticket, isInSettings)
  expectConnection(kind, vaultId)
  if (runsInBrowser(config)) {
    const popup = window.open(address, popupNames[kind], 'popup=true,width=800,height=920')
    return popup ? whenClosed(popup) : utils.showErrorNotification('Allow pop-up windows to connect an account')
  }
  if (kind === IntegrationType.GITHUB && utils.isLinux)
    return void (await window.hostBridge?.openExternalLogin(address))
  // The login window gives the account back by itself; the system's browser needs a link that the system knows.
  const isInWindow = kind === IntegrationType.JIRA && isInSettings && !utils.isMac
  const isOpen = isInWindow
    ? await window.hostBridge?.openExternalLogin(address)
    : await utils.navigation.openThroughHost(address)
  if (isOpen && kind !== IntegrationType.GOOGLE_CALENDAR)
    await new Promise(resolve => setTimeout(resolve, WAIT_FOR_BROWSER))
}

/**
 * Waits until the backend has the vault. It refuses a sign-in for one that was made a moment ago and is still on its
 * way there.
 */
async function whenVaultIsSent({ serviceRegistry }: AppServices, vaultId: string): Promise<void> {
  const asked = { entity: 'vaults', payload: { id: vaultId }, callerContext: 'startConnecting' } as const
  const end = Date.now() + WAIT_FOR_VAULT
  while (Date.now() < end) {
    const answer = await serviceRegistry.invoke('cloudService', 'cloud retrieve', asked)
    if (!answer || !('status' in answer) || answer.status !== 404) return
    await new Promise(resolve => setTimeout(resolve, 300))
  }
}

function authorizeAddress(
  { config }: AppServices,
  kind: ConnectKind,
  vaultId: string,
  token: string,
  isInSettings: boolean,
): string {
  const returnPage = { fe_base_url: `${config.feBaseUrl || config.baseUrl}/integrations/${kind}` }
  const further = {
    google_calendar: { ...(!runsInBrowser(config) && { strategy: 'device' }), version: '1' },
    jira: { type: 'v2', ...(isInSettings && !runsInBrowser(config) && returnPage) },
    github: returnPage,
    linear: {},
  }[kind]
  const query = new URLSearchParams(Object.entries({ token, ...further }))
  return `${config.baseUrl}${apiRoot}/${vaultId}/integrations/${kind}/authorize?${query}`
}

async function whenClosed(popup: Window): Promise<void> {
  while (!popup.closed) await new Promise(resolve => setTimeout(resolve, 1000))
}
