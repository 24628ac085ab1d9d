import type { Attribute } from '@tiptap/core'

/** What the parse rules ask of an element. The browser's DOM has it and so has the one of the workers. */
export interface StoredElement {
  getAttribute(name: string): string | null
  previousSibling: unknown
  firstElementChild: StoredElement | null
}

/** An element as it is written: its name, its attributes in their order, then 0 for what it holds. */
export type StoredElementSpec = [name: string, attributes: Record<string, string>, content?: 0]

/*
 * Our nodes write their attributes themselves, in the stored order. `rendered` is off, so that the engine does not
 * prepare them as well, which would take longer than all the rest.
 */

/** Kept as text: the engine's own conversion would read an id of digits as a number. */
export function textAttribute(name: string, defaultValue: string | null = null): Partial<Attribute> {
  return {
    default: defaultValue,
    rendered: false,
    parseHTML: (element: StoredElement) => element.getAttribute(name),
  }
}

/** An address that could run something is not taken over. */
export function addressAttribute(name: string, isSafe: (address: string) => boolean): Partial<Attribute> {
  return {
    default: '',
    rendered: false,
    parseHTML: (element: StoredElement) => {
      const address = element.getAttribute(name)
      return address && isSafe(address) ? address : null
    },
  }
}

export function numberAttribute(name: string, defaultValue: number | null = null): Partial<Attribute> {
  return {
    default: defaultValue,
    rendered: false,
    parseHTML: (element: StoredElement) => {
      const text = element.getAttribute(name)
      return text && Number.isFinite(Number(text)) ? Number(text) : null
    },
  }
}

export function flagAttribute(name: string, defaultValue: boolean | null = false): Partial<Attribute> {
  return {
    default: defaultValue,
    rendered: false,
    parseHTML: (element: StoredElement) => {
      const text = element.getAttribute(name)
      return text === null ? null : text === 'true'
    },
  }
}

/** Lives in the open editor only. */
export function unstoredAttribute(defaultValue: unknown = null): Partial<Attribute> {
  return { default: defaultValue, parseHTML: () => null, rendered: false }
}

/** The attributes that have a value, in the order given. */
export function present(attributes: Record<string, unknown>): Record<string, string> {
  const written: Record<string, string> = {}
  for (const name of Object.keys(attributes)) {
    const value = attributes[name]
    if (typeof value === 'number' || value === true) written[name] = String(value)
    if (typeof value === 'string' && value !== '') written[name] = value
  }
  return written
}
