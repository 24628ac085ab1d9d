import { escape } from 'lodash-es'
import { z } from 'zod'

const attributesShape = z.record(z.string(), z.unknown()).nullish()
const nodeShape = z.object({
  type: z.string(),
  text: z.string().optional(),
  attrs: attributesShape,
  marks: z.array(z.object({ type: z.string(), attrs: attributesShape })).optional(),
  get content() {
    return z.array(nodeShape).optional()
  },
})
type RichNode = z.infer<typeof nodeShape>

const tags = new Map(
  Object.entries({
    paragraph: 'p',
    blockquote: 'blockquote',
    bullet_list: 'ul',
    ordered_list: 'ol',
    list_item: 'li',
    todo_list: 'ul',
    code_block: 'pre',
    table: 'table',
    table_row: 'tr',
    table_header: 'th',
    table_cell: 'td',
    strong: 'strong',
    bold: 'strong',
    em: 'em',
    italic: 'em',
    code: 'code',
    strike: 's',
    underline: 'u',
  }),
)

/** A description: the state of a collaborative document, in base64. */
export async function readCollaborativeState(state: string): Promise<unknown> {
  const [{ applyUpdate, Doc }, { yXmlFragmentToProsemirrorJSON }] = await Promise.all([
    import('yjs'),
    import('y-prosemirror'),
  ])
  const document = new Doc()
  applyUpdate(
    document,
    Uint8Array.from(atob(state), letter => letter.charCodeAt(0)),
  )
  // The document has several parts, under names that can change. The text is in the one that has children.
  const name = [...document.share.keys()].find(key => document.getXmlFragment(key).length > 0)
  return name === undefined ? { type: 'doc' } : yXmlFragmentToProsemirrorJSON(document.getXmlFragment(name))
}

/** Uploaded files open only under an address that is signed for a while. This finds it for the plain one. */
function signedAddress(written: string, signedFiles: readonly string[]): string {
  return signedFiles.find(signed => signed.split('?')[0] === written.split('?')[0]) ?? written
}

/** Answers HTML that has yet to be cleaned. */
export async function markdownToHtml(markdown: string, signedFiles: readonly string[] = []): Promise<string> {
  const { marked } = await import('marked')
  const signed = markdown.replace(/https?:\/\/[^\s<>()"]+/g, written => signedAddress(written, signedFiles))
  return marked.parse(signed, { async: false })
}

/** Turns a text in Linear's schema into HTML, which has yet to be cleaned. Of unknown nodes the text is kept. */
export function richTextToHtml(document: unknown, signedFiles: readonly string[] = []): string {
  function addressOf(written: unknown): string {
    if (typeof written !== 'string' || !/^(?:https?|mailto):/i.test(written)) return ''
    return escape(signedAddress(written, signedFiles))
  }
  const link = (address: unknown, html: string) =>
    addressOf(address) ? `<a href="${addressOf(address)}">${html}</a>` : html

  function write({ type, text = '', attrs, marks = [], content = [] }: RichNode): string {
    const inner = content.map(write).join('')
    const textOf = (name: string) => (typeof attrs?.[name] === 'string' ? escape(attrs[name]) : '')
    switch (type) {
      case 'text':
        return marks.reduce(
          (html, mark) => (mark.type === 'link' ? link(mark.attrs?.href, html) : wrap(mark.type, html)),
          escape(text),
        )
      case 'heading': {
        const level = [1, 2, 3, 4].find(known => known === attrs?.level) ?? 3
        return `<h${level}>${inner}</h${level}>`
      }
      case 'todo_item':
        return `<li><input type="checkbox"${attrs?.done ? ' checked' : ''}>${inner}</li>`
      case 'hard_break':
        return '<br>'
      case 'horizontal_rule':
        return '<hr>'
      case 'image':
        return `<img src="${addressOf(attrs?.src)}" alt="${textOf('alt')}">`
      case 'video':
        return `<p>${link(attrs?.src, textOf('title') || 'Video')}</p>`
      case 'issueMention':
        return link(attrs?.href, textOf('label') || inner)
      case 'suggestion_userMentions':
        return `<b>@${textOf('label')}</b>`
      case 'file':
        return ''
      default:
        return wrap(type, inner || textOf('label'))
    }
  }
  return write(nodeShape.parse(document))
}

function wrap(type: string, html: string): string {
  const tag = tags.get(type)
  return tag ? `<${tag}>${html}</${tag}>` : html
}
