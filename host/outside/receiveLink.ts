import type { AppWindows } from '../Host'

export const linkScheme = 'velnor'

/** Reads a link of "velnor://" and base64: its action and its data. Null for an address of another scheme. */
export function readLink(link: string): [action: string, data?: string] | null {
  const [, content] = new RegExp(`^${linkScheme}://(.*)`, 's').exec(link) ?? []
  if (content === undefined) return null
  if (content === '') throw new Error('Invalid velnor link!')
  return Buffer.from(content, 'base64').toString('utf8').split(':').slice(0, 2) as [string, string?]
}

/** Anybody can send a link. The window knows what it has asked for, and asks the person about the rest. */
export function receiveLink(link: string, appWindows: AppWindows): void {
  const content = readLink(link)
  if (content) appWindows.main?.send('received-link', ...content)
}
