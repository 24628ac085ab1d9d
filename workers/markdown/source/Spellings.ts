import type { Node } from '@tiptap/pm/model'
import { memoize } from 'lodash-es'
import { withoutTitle } from '@/shared/pageHtml/linkWords'
import { extractWikilinks, findWrittenReferences, resolveWikilink, type PageAddress } from '@/shared/pageHtml/patterns'
import { withoutPageEnding } from '@/shared/vaultFolder'
import { replaceEmptyLinks } from '../links/emptyLinks'

/**
 * How a page's file spells its links and images. A link that was not changed is written in the same way again:
 * `[[Work/Plan|mine]]` stays, although a new link to that page would be `[[Plan]]`.
 */
export class Spellings {
  /** By what each leads to. */
  private readonly known = new Map<string, string>()
  private readonly links: ReadonlySet<string>
  private readonly escapedLinks: ReadonlySet<string>
  private readonly linksInText = new Set<string>()
  private readonly picturesInText: ReadonlySet<string>
  private readonly emptyLinks = new Set<string>()

  constructor(
    private readonly markdown: string,
    page: Node,
  ) {
    this.links = new Set(listLinks(markdown))
    const escaped = markdown.includes('\\[') ? markdown.replace(/\[\[(?:(?!\[\[)[^\n])*?\]\]/g, '') : ''
    this.escapedLinks = new Set(listLinks(escaped.replace(/\\(?=[[\]|#_*])/g, '')))
    replaceEmptyLinks(markdown, link => {
      this.emptyLinks.add(link)
      return link
    })
    this.picturesInText = new Set(listPicturesInText(markdown, page))
    if (!this.links.size) return
    page.descendants(({ text, marks, type }) => {
      if (text && !marks.some(mark => mark.type.spec.code))
        for (const link of listLinks(text)) this.linksInText.add(link)
      return !type.spec.code
    })
  }

  /**
   * Whether the page holds this link as text, because it led nowhere when the file was read. It stays text, even if
   * there is such a page by now.
   */
  isLinkInText(link: string): boolean {
    return this.links.has(link) && this.linksInText.has(link) && !this.escapedLinks.has(link)
  }

  /**
   * Whether the page holds this picture as text, where it could hold the picture itself. Its file was read when that was
   * not there yet, or by an earlier version. Escaped, it would be no picture for anybody any more.
   */
  isPictureInText(spelling: string): boolean {
    return this.picturesInText.has(spelling)
  }

  /** Whether the file says that this is text and no link: `\[\[Plan\]\]`. */
  isEscaped(link: string): boolean {
    return this.escapedLinks.has(link)
  }

  /** Whether the file has this opening of a tag, "<table", as HTML and not as text. */
  readonly hasHtml = memoize((opening: string): boolean => {
    const before = this.markdown.split(opening).slice(0, -1)
    return before.some(text => !text.endsWith('\\'))
  })

  /** Whether the file has this link without a text, `[](Plan.md)`, or this picture without an address, `![photo]()`. */
  isEmptyLink(link: string): boolean {
    return this.emptyLinks.has(link)
  }

  remember(node: Node, spelling: string): void {
    if (!this.known.has(keyOf(node))) this.known.set(keyOf(node), spelling)
  }

  find(node: Node): string | undefined {
    return this.known.get(keyOf(node))
  }

  /**
   * How the file spells a link to a page that is gone or not known yet. `path` is where that lay last, and `title` what the
   * link remembers, which may be an earlier title.
   */
  findGone(path: string, title: string, oc: string | null | undefined): string | undefined {
    const leadsThere = ({ link }: PageAddress) => path !== '' && `/${withoutPageEnding(path)}.md`.endsWith(link)
    const hasTitle = ({ link }: PageAddress) => title !== '' && link.endsWith(`/${title}.md`)
    const find = (isMeant: (address: PageAddress) => boolean) =>
      [...this.links].find(link =>
        resolveWikilink(link.slice(2, -2)).some(
          address => isMeant(address) && withoutTitle(address.oc, address.link, title) === (oc || null),
        ),
      )
    return find(leadsThere) ?? find(hasTitle)
  }
}

/** In a table a link is written `[[Plan\|mine]]`, which is the same link as `[[Plan|mine]]`. */
function listLinks(text: string): string[] {
  if (!text.includes('[[')) return []
  return text.split('\n').flatMap(line => extractWikilinks(line).map(link => link.replaceAll('\\|', '|')))
}

function listPicturesInText(markdown: string, page: Node): string[] {
  const source = markdown.replaceAll('\\|', '|')
  const spellings: string[] = []
  page.descendants(({ type, text, marks }) => {
    if (text?.includes('![') && !marks.some(mark => mark.type.spec.code)) {
      const pictures = findWrittenReferences(text).filter(({ isPicture, tag }) => isPicture && !tag)
      spellings.push(...pictures.map(({ from, to }) => text.slice(from, to)))
    }
    return !type.spec.code && type.name !== 'heading' && !type.name.endsWith('List')
  })
  // `![[bay.png]]` is shown as a picture while somebody types it, and is one for other programs, too.
  const isOpen = (spelling: string) => spelling.startsWith('![[') || source.includes(spelling)
  return spellings.filter(spelling => isOpen(spelling) && !source.includes(`\\${spelling}`))
}

function keyOf({ type, attrs }: Node): string {
  const { id, oc, preview, src, alt, title, width } = attrs
  return JSON.stringify(type.isInline ? [id, oc, Boolean(preview)] : [id, src, alt, title, width])
}
