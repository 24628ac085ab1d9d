import type { Attrs } from '@tiptap/pm/model'
import type { Writing } from './Writing'

/** An address that stands for itself is written as it is, between "<" and ">" where something adjoins it. */
export function writeLink({ href, title }: Attrs, text: string, { context, caution }: Writing): string {
  const address = String(href ?? '')
  const isOwnText = !title && text === address && /^https?:\/\/[^\s<>]*[\w/]$/.test(address)
  if (isOwnText) return caution.signs ? `<${address}>` : address

  const definition = Object.values(context.definitions ?? {}).find(
    known => known.href === address && (known.title ?? null) === (title ?? null),
  )
  if (definition) return definition.name === text ? `[${text}]` : `[${text}][${definition.name}]`
  if (!title && address === `mailto:${text}`) return text
  return `[${text}](${escapeAddress(address)}${title ? ` "${escapeQuotes(String(title))}"` : ''})`
}

export function escapeQuotes(text: string): string {
  return text.replace(/["\\]/g, '\\$&')
}

/** A blank or an unpaired bracket would end the address. */
function escapeAddress(address: string): string {
  return /[\s<>]/.test(address) || !hasPairedBrackets(address)
    ? address.replace(/[\s<>()]/g, character => `%${character.charCodeAt(0).toString(16).padStart(2, '0')}`)
    : address
}

function hasPairedBrackets(address: string): boolean {
  let open = 0
  for (const character of address) {
    if (character === '(') open++
    if (character === ')' && --open < 0) return false
  }
  return open === 0
}
