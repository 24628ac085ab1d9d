import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isMatch } from 'lodash-es'
import { scopedLogger } from '../../log/scopedLogger'

const log = scopedLogger('browser')

/** No browser asks at this port. Another address could still tell a proxy. */
export const searchAddress = 'http://localhost:1/?words='

const wanted = {
  // It would write passwords and passphrases to the disk, where everybody can read them.
  credentials_enable_service: false,
  // Before the page hears keys, Ctrl+N can open a window of the browser. What is typed there must not reach the web.
  search: { suggest_enabled: false },
  default_search_provider_data: {
    template_url_data: {
      id: '1000',
      short_name: 'velnor',
      keyword: 'velnor',
      url: `${searchAddress}{searchTerms}`,
    },
  },
}

/** Keeps what is typed from the browser itself. To be called while it is not running. */
export function setBrowserPreferences(browserFolder: string): void {
  const folder = join(browserFolder, 'Default')
  const file = join(folder, 'Preferences')
  try {
    const preferences = existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as object) : {}
    if (isMatch(preferences, wanted)) return
    mkdirSync(folder, { recursive: true })
    writeFileSync(file, JSON.stringify({ ...preferences, ...wanted }))
  } catch (error) {
    log.error("Set the browser's preferences", error)
  }
}
