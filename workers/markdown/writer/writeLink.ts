import type { Attrs } from '@tiptap/pm/model'
import type { LinkDefinition } from '@/shared/pageHtml/patterns'
import type { LinkDefinitions } from '../reader/inline/lexInline'
import type { Writing } from './Writing'

/** A link whose text is its address is written as that address, or as `<https://a.org>` where text touches it. */
export function writeOwnAddress({ href, title }: Attrs, text: string, { caution }: Writing): string | null {
  if (title || !isAddressOf(text, String(href))) return null
  if (!caution.angles) return text
  return /^https?:\/\/[^\s<>]*$/.test(text) ? `<${text}>` : null
}

export function writeLink({ href, title }: Attrs, text: string, { context }: Writing): string {
  const address = String(href ?? '')
  const definition = context.definitions && definitionOf(context.definitions, address, title as string | null)
  if (definition) return definition.name === text ? `[${text}]` : `[${text}][${definition.name}]`
  return `[${text}](${escapeAddress(address)}${title ? ` "${escapeQuotes(String(title))}"` : ''})`
}

const definitionsByTarget = new WeakMap<LinkDefinitions, Map<string, LinkDefinition>>()

/**
 * The line of the page that defines this address, `[p]: Plan.md`. There may be thousands, and as many links to them.
 */
function definitionOf(definitions: LinkDefinitions, href: string, title?: string | null): LinkDefinition | undefined {
  const keyOf = (target: { href: string; title?: string | null }) => `${target.href}\n${target.title ?? ''}`
  let known = definitionsByTarget.get(definitions)
  if (!known) {
    known = new Map()
    for (const definition of Object.values(definitions)) {
      if (!known.has(keyOf(definition))) known.set(keyOf(definition), definition)
    }
    definitionsByTarget.set(definitions, known)
  }
  return known.get(keyOf({ href, title }))
}

/** Whether this text becomes a link to the address by itself, as "www.a.org" does. */
export function isAddressOf(text: string, address: string): boolean {
  return text.length > 0 && [text, `http://${text}`, `mailto:${text}`].includes(address)
}

export function escapeQuotes(text: string): string {
  return escapeReferences(text).replace(/["\\]/g, '\\$&')
}

/** What looks like "&amp;" would be read as its character. */
export function escapeReferences(text: string): string {
  return text.replace(/&(?=#?\w+;)/g, '&amp;')
}

/**
 * A blank or an unpaired bracket would end the address if it did not stand between "<" and ">", and a "\" before a sign
 * would be taken for an escape.
 */
export function escapeAddress(href: string): string {
  const address = escapeReferences(href).replace(/\\(?=[!-/:-@[-`{-~]|$)/g, '\\\\')
  if (!/[\s<>]/.test(address) && hasPairedBrackets(address)) return address
  return `<${address.replace(/[<>\n\r]/g, character => encodeURIComponent(character))}>`
}

function hasPairedBrackets(address: string): boolean {
  let open = 0
  for (const character of address) {
    if (character === '(') open++
    if (character === ')' && --open < 0) return false
  }
  return open === 0
}
