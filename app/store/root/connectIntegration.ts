import type { AppServices } from '@/services'
import type { IntegrationType } from '@/shared/constants'
import { namedModals } from '@/ui/namedScreens'
import { useKnownVaults } from '../vault/useKnownVaults'

interface IntegrationConnector {
  createIntegration(connection: { vaultId: string; redirect?: boolean }): Promise<unknown>
}
/** Each tracker's service joins the window with its integration. */
type Connectors = Partial<Record<'github' | 'jira' | 'linear', IntegrationConnector>>

/** Somebody who signs in at a tracker comes back within this time. */
const LONGEST_SIGN_IN = 30 * 60_000
const CONSENT_MODAL = 'connect-consent'
const expected = new Map<string, number>()

/** Called when this window sends a person to a tracker to sign in for a vault. */
export function expectConnection(type: IntegrationType, vaultId: string): void {
  expected.set(`${type}:${vaultId}`, Date.now())
}

/**
 * Takes the result of a sign-in at a tracker. Any web site can open a link into the application, so it counts only
 * when this window asked for it, for that vault, or when the person agrees.
 */
export async function connectIntegration(services: AppServices, authString: string): Promise<void> {
  const [type = '', ...values] = authString.split('&')
  const connection = readConnection(type, values)
  if (!connection) return
  if (!takeExpected(`${type}:${connection.vaultId}`) && !(await askForConsent(services, type, connection.vaultId)))
    return
  const connector = (services.entities as Connectors)[type as keyof Connectors]
  await connector?.createIntegration({ ...connection, redirect: true })
}

function readConnection(type: string, values: string[]): (Record<string, unknown> & { vaultId: string }) | null {
  const [first = '', second = '', third = '', fourth = ''] = values
  if (type === 'github') return { accessToken: first, vaultId: second.split('_')[1] ?? '' }
  if (type === 'jira') {
    return { credentials: { accessToken: first, refreshToken: second, expiryDate: third }, vaultId: fourth }
  }
  if (type === 'linear') return { credentials: { accessToken: first, expiryDate: second }, vaultId: third }
  return null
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
