import type { AppWindows } from '../Host'
import type { PendingConnection } from './PendingConnection'
import { scopedLogger } from '../log/scopedLogger'

const log = scopedLogger('links')

export const linkScheme = 'velnor'

/** The action and its data in "velnor://" and their base64. Null for an address of another scheme. */
export function readLink(link: string): [action: string, data?: string] | null {
  const [, content] = new RegExp(`^${linkScheme}://(.*)`, 's').exec(link) ?? []
  if (content === undefined) return null
  if (content === '') throw new Error('Invalid velnor link!')
  return Buffer.from(content, 'base64').toString('utf8').split(':').slice(0, 2) as [string, string?]
}

export function receiveLink(link: string, appWindows: AppWindows, connection: PendingConnection): void {
  const content = readLink(link)
  if (!content) return
  if (content[0] === 'integration-add' && !connection.finish()) {
    return log.error('Connect a service', 'A link wanted it, but nobody had asked for that here')
  }
  appWindows.main?.send('received-link', ...content)
}
