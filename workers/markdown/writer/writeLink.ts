import type { Attrs } from '@tiptap/pm/model'
import type { LinkDefinition } from '@/shared/pageHtml/patterns'
import type { LinkDefinitions } from '../reader/inline/lexInline'
import type { Writing } from './Writing'

/** An address that is its own text is written as it is, between "<" and ">" where something adjoins it. */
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

/** A page can define thousands of addresses, and refer to each. */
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

/** Whether a text becomes a link to this address by itself. */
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

/** A blank or an unpaired bracket would end the address if it did not stand between "<" and ">". */
export function escapeAddress(href: string): string {
  const address = escapeReferences(href)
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
