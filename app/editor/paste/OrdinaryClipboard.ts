import { Extension } from '@tiptap/core'
import type { DOMSerializer, Fragment, Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { nameOf } from '@/entities/page/plainPageWords'
import { writePageHtml } from '@/shared/pageHtml'
import { ownVault, storedForm, toOrdinaryHtml } from '@/shared/pageHtml/ordinaryHtml'
import type { NameOf } from '@/shared/pageHtml/plainWords'
import { useImageStore, useVaultStore } from '@/store'
import { adoptImages } from '../embeds/image/adoptImages'
import { prepareCopies } from '../embeds/image/copyForOthers'
import { ownCopy } from './pasting'
import type { EditorContext } from '../EditorContext'
import { drawForOthers, drawSpaces, writeAsWords } from './drawForOthers'
import { leadAlong } from './leadAlong'
import { readCopiedHtml } from './readCopiedHtml'
import { findSelectedPictures, readSelectedPictures } from './readSelectedPictures'

const copiedPage = new RegExp(`\\s${ownCopy}="([\\w-]+)"`)

/**
 * Copies HTML that other programs understand: links, text and images instead of our own elements. The stored form is
 * kept in an attribute, from which the elements are restored when they are pasted here.
 */
export function createOrdinaryClipboard(context: EditorContext) {
  return Extension.create({
    name: 'ordinaryClipboard',

    addProseMirrorPlugins() {
      const { editor } = this
      const { schema } = editor
      let pictures: ReadonlyMap<string, string> = new Map()
      const serializer: Pick<DOMSerializer, 'serializeFragment'> = {
        serializeFragment(fragment: Fragment) {
          // The engine alone would put loose rows into a table without lines.
          const areRows = fragment.firstChild?.type.name === 'tableRow'
          const blocks = areRows ? schema.nodes.table!.create(null, fragment) : fragment
          const html = writePageHtml(schema.nodes.doc!.create(null, blocks))
          const addressOf = (element: string, id: string) =>
            element === 'image-component' ? pictures.get(id) : undefined
          const copied = parse(toOrdinaryHtml(html, { nameOf: nameOfCopied, addressOf, keepsStored: true }))
          copied.firstElementChild?.setAttribute(ownCopy, context.documentId ?? '')
          for (const image of copied.querySelectorAll(`[${storedForm}^="<image-component"]`)) {
            image.setAttribute(ownVault, useVaultStore().active?.id ?? '')
          }
          drawForOthers(copied, editor.state.selection.$from)
          if (fragment.childCount === 1 && isLine(fragment.firstChild!)) writeAsWords(copied.firstElementChild!)
          else drawSpaces(copied)
          return copied
        },
      }
      return [
        new Plugin({
          key: new PluginKey('ordinaryClipboard'),
          view: () => ({
            update(view, { selection }) {
              if (!selection.eq(view.state.selection)) prepareCopies([...findSelectedPictures(view).values()])
            },
          }),
          props: {
            transformCopied(slice, view) {
              pictures = readSelectedPictures(view)
              return slice
            },
            clipboardSerializer: serializer as DOMSerializer,
            transformPasted: slice => adoptImages(context, slice),
            transformPastedHTML: html => leadAlong(restoreStored(html), pageOfCopy(html), context.documentId),
          },
        }),
      ]
    },
  })
}

const nameOfCopied: NameOf = (element, id, remembered) => {
  return element === 'image-component' ? remembered || useImageStore().byId(id)?.name : nameOf(element, id, remembered)
}

function isLine({ isTextblock, textContent }: Node): boolean {
  return isTextblock && !textContent.includes('\n')
}

/** The id of the page from which the HTML was copied. */
function pageOfCopy(html: string): string | null {
  return copiedPage.exec(html)?.[1] ?? null
}

/** Parses HTML without loading its images or running its scripts. */
function parse(html: string): DocumentFragment {
  const template = new DOMParser().parseFromString('<template></template>', 'text/html').querySelector('template')!
  template.innerHTML = html
  return template.content
}

function restoreStored(html: string): string {
  if (!html.includes(storedForm) && !html.includes(ownCopy)) return html
  const body = readCopiedHtml(html)
  for (const element of body.querySelectorAll(`[${storedForm}]`)) {
    const stored = parse(element.getAttribute(storedForm)!).firstElementChild
    element.removeAttribute(storedForm)
    if (!stored) continue
    // The image belongs to another vault, so its id means nothing here.
    if (stored.localName === 'image-component' && stored.id && !useImageStore().byId(stored.id)) {
      stored.id = `${element.getAttribute(ownVault)}/${stored.id}`
      stored.setAttribute('src', element.getAttribute('src') ?? '')
    }
    const slice = element.getAttribute('data-pm-slice')
    if (slice) stored.setAttribute('data-pm-slice', slice)
    element.replaceWith(stored)
  }
  return body.innerHTML
}
