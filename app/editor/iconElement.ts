import { h, render, type Component } from 'vue'

/** An icon as a plain element, without a component. Clone it where many are needed. */
export function iconElement(icon: Component, size: number): Element {
  const host = document.createElement('span')
  render(h(icon, { size }), host)
  return host.firstElementChild!
}
