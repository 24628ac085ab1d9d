import { getParser } from 'bowser'
import { useVaultStore } from '@/store'

/** What every event says about the device, the page and the vault. */
export function pageFacts(): Record<string, unknown> {
  const { browser, os } = getParser(navigator.userAgent).getResult()
  const vault = useVaultStore().active
  return {
    ...(document.referrer && { referrer: withoutSecrets(document.referrer) }),
    browser: browser.name,
    browser_version: browser.version,
    client_os: os.name,
    client_os_version: os.version,
    client_os_version_name: os.versionName,
    current_url: withoutSecrets(location.href),
    screen_height: screen.height,
    screen_width: screen.width,
    ...(vault && { vault_id: vault.id, vault_type: vault.type }),
  }
}

/** Return pages and password resets carry their token behind the path. */
function withoutSecrets(address: string): string {
  return address.replace(/[?#].*/s, '')
}
