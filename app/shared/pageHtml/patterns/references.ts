import { labelPatterns } from '../../labels'

const address = '[A-Za-z0-9\\-_.:/#]+'
const quote = `["']`

/** Elements that refer to something by id. Where a pattern has two groups, one of them holds it. */
export const referencePatterns = {
  links: /(?:inline-document-link|vue-document) id=["']([A-Za-z0-9-]+)["']/g,
  events: /inline-event id=["'](.*?)["']/g,
  images: labelPatterns.image,
  jiraIssues: elementWithAddress('jira-link', '[/A-Za-z0-9-]+'),
  linearIssues: elementWithAddress('linear-link', address),
  githubLinks: elementWithAddress('github-link', address),
}

/** Whether a page refers to anything but pages. Most do not, and one search is faster than one for each pattern. */
export function refersBeyondPages(html: string): boolean {
  return /<(?:inline-event|image-component|jira-link|linear-link|github-link) /.test(html)
}

/** `id` may stand before or after `url`. */
function elementWithAddress(name: string, id: string): RegExp {
  const idAttribute = `id=${quote}(${id})${quote}`
  return new RegExp(`${name} (?:${idAttribute}|url=${quote}${address}${quote} ${idAttribute})`, 'g')
}

/** The ids that a pattern finds in a page, each once. "new" is no id yet. */
export function collectContentIds(html: string | null | undefined, pattern: RegExp): string[] {
  if (!html) return []
  const ids = new Set<string>()
  for (const match of html.matchAll(pattern)) {
    const id = match[1] ?? match[2]
    if (id !== undefined && id !== 'new') ids.add(id)
  }
  return [...ids]
}
