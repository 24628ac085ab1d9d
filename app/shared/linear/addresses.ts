export const LINEAR_API_URL = 'https://api.linear.app/graphql'

/** Has uploaded files named by addresses that need no token, for so many seconds. */
export const SIGNED_FILES_HEADER = { 'public-file-urls-expire-in': '3600' }

/** Group 1 is the issue's identifier, group 2 its title with dashes for blanks. */
export const linearIssueUrlPattern =
  /https:\/\/linear\.app\/[\w-]+\/issue\/([A-Za-z\d]+-\d+)(?:\/([\p{L}\d%_-]*))?(?:[?#][\w=&%-]+)*/u

export function isLinearIssueUrl(text: string): boolean {
  return linearIssueUrlPattern.test(text)
}
