import { h, type VNode, type VNodeChild } from 'vue'
import { plainPageWords } from '@/entities/page/plainPageWords'
import { formatDateLabel, parseStoredDate } from '@/shared/dates'
import {
  findAddresses,
  findPictures,
  holdsPictureBytes,
  isSafeAddress,
  mayHoldPictures,
  type Addresses,
} from '@/shared/pageHtml/patterns'
import { withoutTokens } from '@/shared/pageHtml/withoutTokens'
import { useAppSettingsStore, useDocumentStore } from '@/store'
import { findImageFile } from '../image/findImageFile'
import VideoPlayer from '../video/VideoPlayer.vue'
import ImageComponent from './ImageComponent.vue'
import type { ElementTable } from './readOnlyElements'

const names = (list: string) => new Set(list.split(' '))

const markup = names(
  'p h1 h2 h3 h4 h5 h6 blockquote ul ol li hr br pre code div span table thead tbody tr th td strong b em i u s del a mark sub sup kbd',
)
/** Elements with a bullet, number, line or further columns beside the text. For Arabic or Hebrew they begin on the right. */
const sided = names('ul ol blockquote table')
const cells = names('th td')
/** Mentions of issues. */
const mentions = names('github-link jira-link linear-link jira-issue')
/**
 * Elements whose content is left out, because it is not meant for readers. Of other unknown elements the text is shown.
 */
const unreadable = names('script style template noscript object embed svg math textarea select title')

const markupAttributes = names('title start colspan rowspan completed data-type data-id')
const componentAttributes = names('id src alt title width height expression url identifier oc')
const pageClasses = /^(?:text-highlight|text-picture|diff--\w+|language-[\w+#-]+)$/

/**
 * Turns a stored page into elements to draw. The page may come from a stranger, so its HTML never gets into the window:
 * it is parsed in an inert document, and only the elements and attributes listed above are created anew. Its pictures are
 * looked up from where `pageId` lies.
 */
export function renderPage(html: string, elements: ElementTable, pageId?: string): VNodeChild[] {
  const page = new DOMParser().parseFromString(`<body>${withoutTokens(html)}`, 'text/html').documentElement.lastChild!
  const lines = [...page.childNodes].map(block => (block instanceof HTMLParagraphElement ? block.textContent : ''))
  const addresses = findAddresses(mayHoldPictures(page.textContent!) ? lines : [])

  function renderChildren(parent: Node): VNodeChild[] {
    return [...parent.childNodes].map(child => {
      if (child instanceof Element) return renderElement(child)
      return child instanceof Text ? renderText(child, addresses, pageId) : null
    })
  }

  function renderElement(element: Element): VNodeChild {
    if (isForm(element)) return null
    const name = element.localName
    const mention = mentions.has(name) ? renderMention(element) : undefined
    if (Object.hasOwn(elements, name)) {
      return h(elements[name]!, attributesOf(element, componentAttributes), mention ? () => mention : undefined)
    }
    if (mention) return mention
    if (name === 'img') return h(ImageComponent, attributesOf(element, componentAttributes))
    if (name === 'iframe') return renderVideo(element)
    if (unreadable.has(name)) return null
    if (!markup.has(name)) return renderChildren(element)
    if (name === 'p' && holdsPictureBytes(element.textContent)) return null

    const classes = [...element.classList].filter(className => pageClasses.test(className))
    const attributes = {
      ...attributesOf(element, markupAttributes),
      ...(classes.length > 0 && { class: classes }),
      ...(sided.has(name) && { dir: 'auto' }),
      ...(cells.has(name) && { style: { textAlign: (element as HTMLElement).style.textAlign } }),
    }
    return h(name, name === 'a' ? { ...attributes, ...linkTo(element.getAttribute('href')) } : attributes, [
      ...renderChildren(element),
      renderTaskDate(element),
    ])
  }

  return renderChildren(page)
}

/**
 * A form is skipped, because its fields can replace its properties. With a field named "childNodes", reading
 * `form.childNodes` gives that field.
 */
function isForm(node: Node): boolean {
  return node instanceof HTMLFormElement
}

/** Draws the images that are written within a line of text. If one cannot be found, its text is shown. */
function renderText({ data, parentElement }: Text, addresses: Addresses, pageId = ''): VNodeChild[] {
  const parts: VNodeChild[] = []
  let end = 0
  const pictures = parentElement?.closest('code') ? [] : findPictures(data, addresses)
  for (const { from, to, src, alt, href, width, height } of pictures) {
    const id = findImageFile(src, useDocumentStore().byId(pageId))?.id
    if (!id && !/^https?:/i.test(src)) continue
    const image = h(ImageComponent, { ...(id ? { id } : { src }), alt, width, height })
    parts.push(data.slice(end, from), h(href ? 'a' : 'span', { class: 'text-picture', ...linkTo(href) }, [image]))
    end = to
  }
  return [...parts, data.slice(end)]
}

/** The date of a task, behind the last word as in the editor. */
function renderTaskDate(element: Element): VNodeChild {
  if (element.getAttribute('data-type') !== 'taskItemContent') return null
  const [start, end] = ['start', 'end'].map(name => parseStoredDate(element.getAttribute(name)))
  if (!start) return null
  const dates = { start, end, rrule: element.getAttribute('rrule') }
  return h('span', { class: 'time' }, ` ${formatDateLabel(dates, new Date(), useAppSettingsStore().dateTimeOptions)}`)
}

function attributesOf({ attributes }: Element, allowed: Set<string>): Record<string, string> {
  const kept = [...attributes].filter(
    ({ name, value }) => allowed.has(name) && (name !== 'url' || isSafeAddress(value)),
  )
  return Object.fromEntries(kept.map(({ name, value }) => [name, value]))
}

/** A mention with the title that is stored in the page, since readers may not have the record of the issue. */
function renderMention(element: Element): VNode {
  const address = linkTo(element.getAttribute('url'))
  return h(address.href ? 'a' : 'span', address, plainPageWords(element.outerHTML))
}

function linkTo(href: string | null): Record<string, string> {
  return href && /^(?:https?|mailto):/i.test(href)
    ? { href, target: '_blank', rel: 'noopener noreferrer nofollow' }
    : {}
}

function renderVideo(frame: Element): VNodeChild {
  const isVideo = frame.parentElement?.hasAttribute('data-youtube-video')
  return isVideo ? h(VideoPlayer, { src: frame.getAttribute('src') ?? '' }) : null
}
