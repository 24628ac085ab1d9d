import type { Host } from '../Host'
import { scopedLogger } from '../log/scopedLogger'

const log = scopedLogger('external-login')

/** The window in which the person signs in with an outside service. A Mac does it in the system's browser. */
export function registerLoginRequests({ requests, shell, appWindows, platform, services, connection }: Host): void {
  if (platform.isMac) return

  requests.register(
    'login:open',
    orFalse('openExternalLogin', async address => {
      if (!/^https?:/.test(address)) throw new Error('This is no web address')
      connection.onAddress(address)
      const window = await shell.createLoginWindow({
        page: address,
        bounds: { width: 560, height: 600 },
        minimum: { width: 400, height: 450 },
        trustedOrigins: services,
      })
      appWindows.loginWindow = window
      window.on('closed', () => {
        if (appWindows.loginWindow === window) appWindows.loginWindow = null
      })
      return true
    }),
  )

  requests.register(
    'login:close',
    orFalse('closeExternalLogin', async () => {
      await appWindows.loginWindow?.close()
      return true
    }),
  )

  requests.register(
    'login:login',
    orFalse('login', authData => {
      appWindows.main?.send('login', authData)
      return appWindows.main !== null
    }),
  )

  requests.register(
    'login:addIntegration',
    orFalse('addIntegration', authString => {
      if (!connection.finish()) throw new Error('Nobody had asked to connect a service')
      appWindows.main?.send('received-link', 'integration-add', authString)
      return appWindows.main !== null
    }),
  )
}

function orFalse<Payload>(action: string, work: (payload: Payload) => boolean | Promise<boolean>) {
  return async (payload: Payload): Promise<boolean> => {
    try {
      return await work(payload)
    } catch (error) {
      log.error('Register External Login Handlers', error, { action })
      return false
    }
  }
}
