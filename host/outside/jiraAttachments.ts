const sites = 'atlassian.net'
const services = 'atlassian.com'

/**
 * Images of Jira issues need the account's token. An image in a page cannot send headers, so its address carries the
 * token, and the host puts it where Jira wants it.
 */
export function jiraAuthorization(address: string): string | null {
  const { protocol, hostname, pathname } = new URL(address)
  const isUnder = (domain: string) => hostname === domain || hostname.endsWith(`.${domain}`)
  const isAttachment = (isUnder(sites) || isUnder(services)) && pathname.includes('/attachment/')
  const isAvatar = isUnder(services) && /\/universal_avatar\/view\/type\/.*\/avatar\//.test(pathname)
  if (protocol !== 'https:' || (!isAttachment && !isAvatar)) return null

  const [, token] = /\?token=([^&]+)/.exec(address) ?? []
  return token ? `Bearer ${token}` : null
}
