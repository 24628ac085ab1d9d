import type { Mark } from '@tiptap/pm/model'
import { find } from 'linkifyjs'
import { isSafeAddress } from '@/shared/pageHtml/patterns'

/** The site or address in a word. If its link led to "https://a.org", a mended "a.org" does so again. */
export function siteIn(word: string, former?: Mark) {
  const defaultProtocol = String(former?.attrs.href).startsWith('https:') ? 'https' : 'http'
  const [site, ...others] = find(word, { defaultProtocol })
  if (!site || others.length > 0 || !isSafeAddress(site.href)) return null
  // Only signs may stand around it, and "Link:" before it.
  const before = word.slice(0, site.start).replace(/^\p{L}+:/u, '')
  return /[\p{L}\p{N}@]/u.test(before + word.slice(site.end)) ? null : site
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
  const [said, target] = [text, String(link.attrs.href)].map(address =>
    address.replace(/^(?:https?:\/\/|mailto:)|\/$/g, ''),
  )
  return said === target
}
