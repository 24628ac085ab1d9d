import type { AppServices } from '@/services'
import { IntegrationType } from '@/shared/constants'
import { namedModals } from '@/ui/namedScreens'
import { useKnownVaults } from '../vault/useKnownVaults'
import { useVaultStore } from '../vault/useVaultStore'

interface IntegrationConnector {
  createIntegration(connection: { vaultId: string; redirect?: boolean }): Promise<unknown>
}
type Connectors = Record<string, IntegrationConnector | undefined>

/** For half an hour after this window has sent somebody to a sign-in, its result is expected. */
const LONGEST_SIGN_IN = 30 * 60_000
const CONSENT_MODAL = 'connect-consent'
const expected = new Map<string, number>()

/** Called when this window sends a person to a service to sign in for a vault. */
export function expectConnection(type: IntegrationType, vaultId: string): void {
  expected.set(`${type}:${vaultId}`, Date.now())
}

/**
 * Takes the result of a sign-in at a service, such as "linear&TOKEN&EXPIRY&VAULT". Any web site can open a link into
 * the application, and could connect an account of its own this way. So the result counts only when this window asked
 * for it, for that vault, or when the person agrees. For Google the backend checks who asked.
 */
export async function connectIntegration(services: AppServices, authString: string): Promise<void> {
  const [type = '', ...values] = authString.split('&')
  const connection = readConnection(type, values)
  if (!connection) return
  // If the link has started the application, the vaults are still being read.
  await useVaultStore().whenListed()
  const isExpected = takeExpected(authString) || takeExpected(`${type}:${connection.vaultId}`)
  const isChecked = type === IntegrationType.GOOGLE_CALENDAR
  if (!isExpected && !isChecked && !(await askForConsent(services, type, connection.vaultId))) return
  // The last page of the sign-in opens the link by itself and also has a button for it. Whoever presses that too is not
  // asked whether they agree.
  expected.set(authString, Date.now())
  const { github, jira, linear, googleCalendar } = services.entities
  const connectors: Connectors = { github, jira, linear, google_calendar: googleCalendar }
  await connectors[type]?.createIntegration({ ...connection, redirect: true })
}

function readConnection(type: string, values: string[]): (Record<string, unknown> & { vaultId: string }) | null {
  const [first = '', second = '', third = '', fourth = ''] = values
  if (type === 'github') return { accessToken: first, vaultId: second.split('_')[1] ?? '' }
  if (type === 'jira') {
    return { credentials: { accessToken: first, refreshToken: second, expiryDate: third }, vaultId: fourth }
  }
  if (type === 'linear') return { credentials: { accessToken: first, expiryDate: second }, vaultId: third }
  return type === IntegrationType.GOOGLE_CALENDAR ? { ticket: first, vaultId: second } : null
}

async function askForConsent({ modalStack }: AppServices, kind: string, vaultId: string): Promise<boolean> {
  const vault = useKnownVaults().byId(vaultId)
  if (!vault || modalStack.isOpen(CONSENT_MODAL)) return false
  let isAgreed = false
  await modalStack.show({
    name: CONSENT_MODAL,
    component: namedModals.ConnectConsentModal,
    bind: { kind, vaultName: vault.name },
    on: {
      connect() {
        isAgreed = true
        void modalStack.hide(CONSENT_MODAL)
      },
    },
  })
  return isAgreed
}

function takeExpected(key: string): boolean {
  const since = expected.get(key) ?? -Infinity
  expected.delete(key)
  return Date.now() - since < LONGEST_SIGN_IN
}
