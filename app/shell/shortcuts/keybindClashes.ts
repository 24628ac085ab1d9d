import type { Keybind } from './keybinds'

/** Namespaces that can be on at the same time. "editor-inactive" only narrows others, so it is in none of these. */
const frame = ['always-active', 'header', 'sidebar']
const screens = [
  [...frame, 'overview', 'review-panel', 'app-panel'],
  [...frame, 'view'],
  [...frame, 'linear'],
  [...frame, 'jira'],
  ['always-active', 'modal'],
]

export function asList<Item>(value: Item | Item[]): Item[] {
  return Array.isArray(value) ? value : [value]
}

/** The words of a namespace expression. */
export function wordsOf(expression: string): string[] {
  return expression.split('&').map(word => word.trim())
}

/** The keys of lists are letters and arrows, so they are switched off while somebody writes. */
export function isOfList(namespace: string | string[]): boolean {
  return asList(namespace)
    .flatMap(wordsOf)
    .some(word => word === 'review-panel' || word === 'editor-inactive')
}

/** Whether one press could mean both. */
export function canClash(keybind: Keybind, other: Keybind): boolean {
  return screens.some(screen => isOn(screen, keybind) && isOn(screen, other))
}

function isOn(screen: string[], { namespace }: Keybind): boolean {
  return asList(namespace)
    .flatMap(wordsOf)
    .some(word => screen.includes(word))
}
