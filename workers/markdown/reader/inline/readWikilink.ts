import type { Node } from '@tiptap/pm/model'
import { EntityType } from '@/shared/constants'
import { createNode } from '@/shared/markdown/pageNodes'
import { withoutTitle } from '@/shared/pageHtml/linkWords'
import { findWrittenReferences, resolveWikilink } from '@/shared/pageHtml/patterns'
import { findLinkedRecord } from '../../links/findLinkedRecord'
import type { WikilinkToken } from './lexInline'
import { readImage } from './readImage'
import type { InlineReading } from './readInline'

/** Reads `[[Plan]]` or `![[Plan]]`. Null when no such page, event, issue or image is known. */
export function readWikilink({ raw, text, isEmbed }: WikilinkToken, { place, context }: InlineReading): Node[] | null {
  const { storage, vaultId } = context
  const readFile = () => {
    const file = isEmbed ? readEmbeddedFile(text, context) : null
    return place !== 'line' && !context.spellings?.isPictureInText(raw) ? file : null
  }
  // `![[photo.png]]` is text in a list item, which cannot hold it, and may still be an image elsewhere in the page.
  if (context.spellings?.isLinkInText(`[[${text}]]`)) return readFile()
  if (/^\s*jira:/.test(text)) {
    const [issue] = storage.getByIndex(vaultId, EntityType.INTEGRATION_DATA, text.trim(), false)
    return issue && place !== 'line' ? [createNode('jira-issue', { id: issue.id, key: issue.key ?? '' })] : null
  }

  for (const address of resolveWikilink(text)) {
    const linked = findLinkedRecord(address.link, context)
    if (linked?.kind === EntityType.EVENT) return [createNode('inlineEvent', { id: linked.record.id })]
    if (linked?.kind !== EntityType.DOCUMENT) continue
    const title = linked.record.title ?? ''
    const oc = withoutTitle(address.oc, address.link, title)
    return [createNode('inlineDocumentLink', { id: linked.record.id, title, oc, preview: isEmbed || null })]
  }
  return readFile()
}

/** "photo.png", "photo.png|300", "photo.png|The harbour" or "photo.png#right|300". */
function readEmbeddedFile(text: string, context: InlineReading['context']): Node[] | null {
  const [{ target, words = '' } = { target: '' }] = findWrittenReferences(`![[${text}]]`)
  const [, alt] = words.split('|', 2)
  const isFile = /\.[A-Za-z0-9]{2,5}$/.test(target)
  return isFile ? readImage({ href: target, text: alt ? `|${alt}` : '', title: null }, context) : null
}
