import { h, render } from 'vue'
import type { Icon } from '@/ui/icons'

/** An icon for plain elements; to be cloned where there are many. */
export function iconElement(icon: Icon, size: number): Element {
  const host = document.createElement('span')
  render(h(icon, { size }), host)
  return host.firstElementChild!
}
