import type { HostBridge } from './HostBridge'

/** Of the binding through which an outside page reaches the host; the host looks at who calls. */
declare const askHost: (request: string) => void

const ask = (channel: string, payload?: unknown) => askHost(JSON.stringify({ channel, payload }))

/** An outside service's page can hand over what it is there for, and close its window. */
const loginBridge: Pick<HostBridge, 'login' | 'addIntegration' | 'closeExternalLogin'> = {
  login: authData => ask('login:login', authData),
  addIntegration: authString => ask('login:addIntegration', authString),
  closeExternalLogin: () => ask('login:close'),
}
Object.assign(window, { hostBridge: loginBridge })
