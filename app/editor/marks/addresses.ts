import type { Mark } from '@tiptap/pm/model'
import { find } from 'linkifyjs'
import { isSafeAddress } from '@/shared/pageHtml/patterns'

/** The site or address in a word. If its link led to "https://a.org", a mended "a.org" does so again. */
export function siteIn(word: string, former?: Mark) {
  const defaultProtocol = String(former?.attrs.href).startsWith('https:') ? 'https' : 'http'
  // With "https://" an address begins also right behind a word.
  const begin = /^[^./]*?(?=https?:\/\/)/i.exec(word)?.[0].length ?? 0
  const [site, ...others] = find(word.slice(begin), { defaultProtocol })
  if (!site || others.length > 0 || !isSafeAddress(site.href)) return null
  const [start, end] = [begin + site.start, begin + site.end]
  // Otherwise only signs may stand around it, and before it "Link:" or what is left of a deleted "https://".
  const before = word.slice(begin, start).replace(/^(?:\p{L}+:|h?t?t?p?s?:\/+)$/u, '')
  return /[\p{L}\p{N}@]/u.test(before + word.slice(end)) ? null : { ...site, start, end }
}

/** What can be nothing but an address: "https://a.org", "www.a.org", "ann@a.org" and "a.org/b", but not "Booking.com". */
export function addressIn(word: string) {
  const site = siteIn(word)
  return site && (site.type === 'email' || /^www\.|\//i.test(site.value)) ? site : null
}

/** What becomes a link by itself. "done.it" may be the end of a sentence, and "](" belongs to markdown. */
export function linkIn(word: string) {
  if (word.includes('](')) return null
  const site = siteIn(word)
  return site && /\.(?:com|net|org)$/i.test(site.value) ? site : addressIn(word)
}

/** Whether the text is the address to which it leads, and no name for it. "a.org" may also lead to "https://a.org/". */
export function isAddressOf({ text, link }: { text: string; link: Mark }): boolean {
  const scheme = /^(?:https?:\/\/|mailto:)/
  const href = String(link.attrs.href)
  const [said, target] = [text, href].map(address => address.replace(scheme, '').replace(/\/$/, ''))
  // "Plan.md" is the name of a file.
  return said === target && scheme.test(href)
}
