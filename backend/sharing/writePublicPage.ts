import { decodeHTML } from 'entities/decode'
import { truncate } from 'lodash-es'
import type { SharedFolder, SharedPage } from '@/shared/cloud/sharing'
import { deserializeEvent, parseStoredDate } from '@/shared/dates'
import { escapeCode, escapeText } from '@/shared/pageHtml/escapeHtml'
import { countAnchors } from '@/shared/pageHtml/headingAnchors'
import { wordsOfLink } from '@/shared/pageHtml/linkWords'
import { plainWords, readAttributes } from '@/shared/pageHtml/plainWords'
import type { StoredEvent } from '@/shared/records'
import { writeDate, type PublicDates } from './publicDates'
import type { Attributes } from './publicElements'
import type { PictureSize } from './pictureSizes'
import { writeAttributes } from './toPublicContent'
import { typesetFormulas } from './typesetFormulas'

/** What strangers get of a page or a folder, as HTML that any browser shows by itself. */
export interface PublicHtml {
  title: string
  /** Chats and mails show it below the title. */
  description: string
  body: string
}

/** The tags that `toPublicContent` writes. */
const tags = /<(\/?)([a-z][a-z\d-]*)(?: [\w-]+="[^"]*")*>/g
const longestDescription = 200

/** `pictures` are those that the backend has. */
export function writePublicPage(page: SharedPage, pictures: ReadonlyMap<string, PictureSize>): PublicHtml {
  const writer = new PageWriter(page, pictures)
  return { title: nameWith(page.icon, page.title), description: writer.describe(), body: writer.write() }
}

export function writePublicFolder({ name, icon, folders, documents }: SharedFolder): PublicHtml {
  const entries = [
    ...folders.map(folder => writeEntry('folder', `/p/${folder.sharingUuid}`, folder.name, folder.icon)),
    ...documents.map(page => writeEntry('page', `/d/${page.sharingUuid}`, page.title, page.icon)),
  ]
  return {
    title: nameWith(icon, name),
    description: shorten(documents.map(({ title }) => title || 'Untitled').join(', ')),
    body:
      entries.length > 0
        ? `<nav aria-label="In this folder">${entries.join('')}</nav>`
        : '<p>Nothing in this folder is published.</p>',
  }
}

class PageWriter {
  private readonly pages: ReadonlyMap<string, SharedPage['documents'][number]>
  private readonly events: ReadonlyMap<string, SharedPage['events'][number]>
  private readonly anchorOf = countAnchors()
  private readonly typeset = typesetFormulas()
  /** It stands behind the words of the task that is being written. */
  private dateOfTask = ''

  constructor(
    private readonly page: SharedPage,
    private readonly pictures: ReadonlyMap<string, PictureSize>,
  ) {
    this.pages = new Map(page.documents.map(link => [link.id, link]))
    this.events = new Map(page.events.map(event => [event.id, event]))
  }

  /** The first words, without those for pictures and diagrams. */
  describe(): string {
    const beginning = this.page.content.slice(0, 5000).replace(/<(?:image|mermaid)-component[^<>]*>|<[^<>]*$/g, '')
    const nameOf = (_element: string, id: string) => this.pages.get(id)?.title ?? this.events.get(id)?.summary
    return shorten(plainWords(beginning, nameOf))
  }

  write(): string {
    return this.page.content.replace(tags, (tag: string, slash: string, name: string, at: number) =>
      slash ? this.writeEnd(tag, name) : this.writeElement(tag, name, at + tag.length),
    )
  }

  private writeEnd(tag: string, name: string): string {
    // Elements without content of their own are written whole.
    if (name.includes('-') || name === 'iframe') return ''
    if (name !== 'div' || !this.dateOfTask) return tag
    const date = this.dateOfTask
    this.dateOfTask = ''
    return date + tag
  }

  private writeElement(tag: string, name: string, end: number): string {
    const attributes = readAttributes(tag)
    const { id = '', src, expression = '' } = attributes
    switch (name) {
      case 'h1':
      case 'h2':
      case 'h3':
      case 'h4':
      case 'h5':
      case 'h6':
        return `<${name}${writeAttributes({ id: this.anchorOf(this.wordsFrom(end)) })}>`
      case 'ul':
      case 'ol':
      case 'blockquote':
      case 'table':
        // Among lines in Arabic or Hebrew, their bullets and columns begin on the right.
        return `<${name}${writeAttributes({ dir: 'auto', ...attributes })}>`
      case 'th':
      case 'td': {
        const { style, ...spans } = attributes
        return `<${name}${writeAttributes({ class: style?.replace(/^text-align: ?/, ''), ...spans })}>`
      }
      case 'div':
        return attributes['data-type'] === 'taskItemContent' ? this.writeTask(attributes) : '<div>'
      case 'inline-document-link':
        return this.writePageLink(attributes)
      case 'inline-event':
        return this.writeEvent(id)
      case 'inline-katex-component':
        return this.typeset(expression, false)
      case 'block-katex-component':
        return `<div class="formula">${this.typeset(expression, true)}</div>`
      case 'mermaid-component':
        return `<pre class="diagram">${escapeCode(expression.replaceAll('\\n', '\n'))}</pre>`
      case 'img':
      case 'image-component':
        return this.writePicture(attributes)
      case 'iframe':
        return src ? writeVideo(src) : ''
      default:
        return tag
    }
  }

  /** The words of the heading that begins there. */
  private wordsFrom(start: number): string {
    const [words = ''] = this.page.content.slice(start).split(/<\/?h[1-6]/, 1)
    return decodeHTML(words.replace(/<[^<>]*>/g, ''))
  }

  private writeTask({ completed, start, end, rrule }: Attributes): string {
    this.dateOfTask = writeDateBehind({ start: parseStoredDate(start), end: parseStoredDate(end), rrule })
    return `<div class="task${completed === 'true' ? ' done' : ''}">`
  }

  private writePageLink({ id = '', oc }: Attributes): string {
    const linked = this.pages.get(id)
    if (!linked) return '<span class="page sign">Private document</span>'
    const { sharingUuid, title, icon } = linked
    const attributes = writeAttributes({ class: icon ? 'page' : 'page sign', href: `/d/${sharingUuid}` })
    return `<a${attributes}>${escapeText(nameWith(icon, wordsOfLink({ oc }, title)))}</a>`
  }

  private writeEvent(id: string): string {
    const event = this.events.get(id)
    const words = event
      ? escapeText(event.summary || 'Untitled') + writeDateBehind(deserializeEvent(event as StoredEvent))
      : 'Event deleted'
    return `<span class="event sign">${words}</span>`
  }

  private writePicture({ id = '', src, alt = '', title, width, height }: Attributes): string {
    const size = this.pictures.get(id)
    const own = [this.page.sharingUuid!, id].map(encodeURIComponent).join('/')
    const address = src || (size && `/api/images/sharing/${own}`)
    if (!address) return `<span class="missing">${escapeText(alt)}</span>`
    const place = size?.width ? scale(size, Number(width)) : { width, height }
    return `<img loading="lazy"${writeAttributes({ src: address, alt, title, ...place })}>`
  }
}

/** In the width that its author chose, if any. */
function scale({ width = 0, height = 0 }: PictureSize, chosen: number): Attributes {
  const across = chosen || width
  return { width: String(across), height: String(Math.round((across * height) / width)) }
}

function writeVideo(src: string): string {
  const rights = 'allowfullscreen sandbox="allow-scripts allow-same-origin allow-presentation"'
  const ways = 'loading="lazy" referrerpolicy="strict-origin-when-cross-origin"'
  return `<iframe title="Video"${writeAttributes({ src })} ${ways} ${rights}></iframe>`
}

function writeDateBehind(dates: PublicDates): string {
  return dates.start ? `<span class="date"> ${writeDate(dates)}</span>` : ''
}

function writeEntry(kind: 'page' | 'folder', href: string, name?: string | null, icon?: string | null): string {
  const sign = icon ? `<span>${escapeText(icon)}</span>` : `<span class="${kind} sign"></span>`
  return `<a${writeAttributes({ href })}>${sign}${escapeText(name || 'Untitled')}</a>`
}

/** The icon never stands alone at the end of a line. */
function nameWith(icon: string | null | undefined, name: string | null | undefined): string {
  return [icon, name || 'Untitled'].filter(Boolean).join('\u00a0')
}

function shorten(words: string): string {
  return truncate(words, { length: longestDescription, separator: ' ', omission: '…' })
}
