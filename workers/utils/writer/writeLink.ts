import type { Attrs } from '@tiptap/pm/model'
import type { Writing } from './Writing'

/** An address that is its own text is written as it is, between "<" and ">" where something adjoins it. */
export function writeOwnAddress({ href, title }: Attrs, text: string, { caution }: Writing): string | null {
  if (title || !isAddressOf(text, String(href))) return null
  if (!caution.angles) return text
  return /^https?:\/\/[^\s<>]*$/.test(text) ? `<${text}>` : null
}

export function writeLink({ href, title }: Attrs, text: string, { context }: Writing): string {
  const address = String(href ?? '')
  const definition = Object.values(context.definitions ?? {}).find(
    known => known.href === address && (known.title ?? null) === (title ?? null),
  )
  if (definition) return definition.name === text ? `[${text}]` : `[${text}][${definition.name}]`
  return `[${text}](${escapeAddress(address)}${title ? ` "${escapeQuotes(String(title))}"` : ''})`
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
