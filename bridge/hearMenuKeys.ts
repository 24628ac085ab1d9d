import { plainKeyOf } from '@/shared/plainKeyOf'
import type { HostConnection } from './HostConnection'

/** There is no menu bar to hear the keys of the application's menu. Those that the page has used are its own. */
export function hearMenuKeys(host: HostConnection, menuKeys: string[], isMac: boolean): void {
  window.addEventListener('keydown', event => {
    const keys = `meta+${plainKeyOf(event)}`
    const hasModifier = (isMac ? event.metaKey : event.ctrlKey) && !event.altKey && !event.shiftKey
    if (!hasModifier || event.defaultPrevented || !menuKeys.includes(keys)) return
    event.preventDefault()
    host.report('menu', keys)
  })
}
