import { fetchWithinLimits } from '@/shared/outside'
import { quickCaptureOf } from '../capture/installQuickCapture'
import { ALLOWED } from '../capture/QuickCapture'
import type { Host } from '../Host'
import { isOnline } from '../outside/isOnline'
import { openOutside } from '../outside/openOutside'

export function registerMiscRequests(host: Host): void {
  const { requests, shell, store } = host

  requests.register('store:set', ({ key, value }) => {
    store.set(key, value)
    if (key === ALLOWED) void quickCaptureOf(host).bindKeys()
  })
  requests.register('store:delete', key => store.delete(key))

  requests.register('crypto:encrypt', async text => {
    return Buffer.from(await shell.secureStorage.encrypt(text)).toString('base64')
  })
  requests.register('crypto:decrypt', base64 => shell.secureStorage.decrypt(Buffer.from(base64, 'base64')))

  requests.register('system:openExternal', address => {
    host.connection.onAddress(address)
    return openOutside(shell, address)
  })
  requests.register('system:openPreferences', pane => shell.openSystemSettings(pane))
  requests.register('system:showItemInFolder', path => shell.revealFile(path))

  requests.register('application:restart', () => host.quit('restart'))
  requests.register('network:isOnline', isOnline)
  requests.register('network:fetch', fetchWithinLimits)
}
