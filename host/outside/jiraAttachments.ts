const sites = 'atlassian.net'
const services = 'atlassian.com'

/**
 * Images of Jira issues are only answered with the account's token. Earlier versions left it in the addresses of images
 * that were copied into pages. From there it goes into the header in which Jira wants it.
 */
export function jiraAuthorization(address: string, otherApi?: string): string | null {
  const { protocol, hostname, pathname } = new URL(address)
  const isUnder = (domain: string) => hostname === domain || hostname.endsWith(`.${domain}`)
  const isAtOtherApi = Boolean(otherApi) && address.startsWith(`${otherApi}/`)
  const isAtApi = isAtOtherApi || isUnder(services)
  const isAttachment = (isUnder(sites) || isAtApi) && pathname.includes('/attachment/')
  const isAvatar = isAtApi && /\/universal_avatar\/view\/type\/.*\/avatar\//.test(pathname)
  if ((protocol !== 'https:' && !isAtOtherApi) || (!isAttachment && !isAvatar)) return null

  const [, token] = /\?token=([^&]+)/.exec(address) ?? []
  return token ? `Bearer ${token}` : null
}
