import { scopedLogger } from '../log/scopedLogger'

const log = scopedLogger('trackers')

/** The filter lists that most blockers use. */
const lists = ['https://easylist.to/easylist/easylist.txt', 'https://easylist.to/easylist/easyprivacy.txt']

/** Computers that serve nothing but advertisements and trackers. */
export class TrackerList {
  private domains = new Set<string>()

  /** A failure is only logged: without the lists the window works just the same. */
  async load(): Promise<void> {
    try {
      const texts = await Promise.all(lists.map(async list => (await fetch(list)).text()))
      this.domains = readDomains(texts.join('\n'))
    } catch (error) {
      log.error('Load the filter lists', error)
    }
  }

  has(address: string): boolean {
    const parts = new URL(address).hostname.split('.')
    return parts.some((_part, index) => this.domains.has(parts.slice(index).join('.')))
  }
}

/**
 * Reads only the rules that block whole domains, since our pages load nothing but images from just anywhere. A domain
 * with exceptions serves other things too.
 */
export function readDomains(text: string): Set<string> {
  const found = (rule: RegExp) => [...text.matchAll(rule)].map(([, domain]) => domain!)
  const domains = new Set(found(/^\|\|([a-z\d.-]+)\^(?:\$third-party)?$/gm))
  for (const domain of found(/^@@\|\|([a-z\d.-]+)/gm)) domains.delete(domain)
  return domains
}
