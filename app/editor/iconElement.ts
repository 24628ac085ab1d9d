import { h, render } from 'vue'
import type { Icon } from '@/ui/icons'

/** An icon as a plain element, without a component. Clone it where many are needed. */
export function iconElement(icon: Icon, size: number): Element {
  const host = document.createElement('span')
  render(h(icon, { size }), host)
  return host.firstElementChild!
}
