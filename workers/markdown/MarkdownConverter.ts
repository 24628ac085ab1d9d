import type { Node } from '@tiptap/pm/model'
import { TooManyBlocks } from '@/shared/markdown/takeRoom'
import { readPageHtml, writePageHtml } from '@/shared/pageHtml'
import { changeHeaderReferences, changeReferences, type ChangeTarget } from '@/shared/pageHtml/patterns'
import { escapeText } from '@/shared/pageHtml/escapeHtml'
import { pageSchema } from '@/shared/pageHtml/schema'
import { withoutTokens } from '@/shared/pageHtml/withoutTokens'
import { EntityType } from '@/shared/constants'
import type { ConvertedRecord, MovedPaths, RenewedPage } from '@/shared/bus/requests/utils'
import { createConversionContext, listAwaitedImages, type ConversionContext } from './ConversionContext'
import { describeFailure } from './describeFailure'
import type { EntityStorage } from './entityIndex/EntityStorage'
import { changeFileReferences } from './links/changeFileReferences'
import { findMovedFiles, holdsDeadLinks, mayHoldOutdatedLinks } from './links/mayHoldOutdatedLinks'
import { followFiles } from './links/followFiles'
import { withoutTitles } from './links/withoutTitles'
import { withPresentTitles } from './links/withPresentTitles'
import { readMarkup } from './readMarkup'
import { keepStoredDetails } from './reader/keepStoredDetails'
import { readMarkdown } from './reader/readMarkdown'
import { isShownAsLines, readToShow } from './reader/readToShow'
import { showRenamedOnce } from './reader/showRenamedOnce'
import { replaceOlderElements } from './replaceOlderElements'
import { followDefinitions } from './source/followDefinitions'
import { writeAsLines } from './source/writeAsLines'
import { writeOverSource } from './source/writeOverSource'
import { writeMarkdown } from './writer/writeMarkdown'

/** Fields in a line in which nothing was chosen or written yet. They are shown in the text, and are no part of it. */
const openFields =
  /<(template-picker|inline-(?:document-link|event|katex-component)|(?:github|jira|linear)-search)(?: (?:id="new"|expression=""))?><\/\1>/g

/** Turns pages into the text of their files and back. */
export class MarkdownConverter {
  private readonly lineEnd: string

  constructor(
    private readonly storage: EntityStorage,
    private readonly report: ConversionContext['report'],
  ) {
    this.lineEnd = storage.config.os === 'windows' ? '\r\n' : '\n'
  }

  parseHTMLtoMD(vaultId: string, records: readonly ConvertedRecord[]): string[] {
    return records.map(record => withoutTokens(this.writePage(record, this.contextOf(vaultId, record))))
  }

  parseMDtoHTML(vaultId: string, records: readonly ConvertedRecord[]): string[] {
    return records.map(record => this.readPage(record, this.contextOf(vaultId, record)))
  }

  /** Renews the links in pages after files have got other paths. For these see `followFiles`. */
  renewLinks(vaultId: string, records: readonly ConvertedRecord[], moves: MovedPaths): RenewedPage[] {
    const { formerPaths, onlyDead } = moves
    const movedFiles = findMovedFiles(formerPaths, { storage: this.storage, vaultId })
    const followed = new Set(Object.keys(formerPaths))
    return records.map(record => {
      const context = { ...this.contextOf(vaultId, record), followed }
      const follow = followFiles(moves, movedFiles, context)
      const hasMoved = followed.has(record.id ?? '')
      const mayBeOutdated = (markdown: string) =>
        onlyDead
          ? holdsDeadLinks(markdown, movedFiles, context)
          : mayHoldOutdatedLinks(markdown, movedFiles, hasMoved, context)
      return this.renewPage(record, follow, mayBeOutdated, context)
    })
  }

  private contextOf(vaultId: string, record: ConvertedRecord): ConversionContext {
    return createConversionContext(this.storage, vaultId, record, this.report)
  }

  private parse(html: string, context: ConversionContext): Node {
    const labelOf = (id: string) => this.storage.getById(context.vaultId, EntityType.LABEL, id)?.name
    const page = readPageHtml(replaceOlderElements(html.replace(openFields, ''), labelOf), pageSchema(), readMarkup)
    return html.includes(' oc="') ? withoutTitles(page, context) : page
  }

  private writePage({ content, mdContent, storedContent }: ConvertedRecord, context: ConversionContext): string {
    const html = content ?? ''
    let given: Node | undefined
    try {
      given = this.parse(html, context)
      context.awaitedImages = listAwaitedImages(given, context)
      if (mdContent && isShownAsLines(given, mdContent, context)) return writeAsLines(given, mdContent, this.lineEnd)
      const page =
        mdContent && storedContent
          ? followDefinitions(given, this.parse(storedContent, context), readMarkdown(mdContent, context))
          : given
      if (mdContent) return writeOverSource(page, mdContent, this.lineEnd, context)
      const markdown = writeMarkdown(page, context)
      return this.lineEnd === '\n' ? markdown : markdown.replaceAll('\n', this.lineEnd)
    } catch (error) {
      this.report(describeFailure(error, 'page', html))
      return given && mdContent ? writeAsLines(given, mdContent, this.lineEnd) : html
    }
  }

  private renewPage(
    record: ConvertedRecord,
    follow: ChangeTarget,
    mayBeOutdated: (markdown: string) => boolean,
    context: ConversionContext,
  ): RenewedPage {
    const header = typeof record.yamlHeader === 'string' ? record.yamlHeader : undefined
    const yamlHeader = header && changeHeaderReferences(header, follow)
    const page = { content: record.content ?? '', mdContent: record.mdContent ?? '', yamlHeader }
    const content = changeReferences(page.content, follow)
    const source = changeFileReferences(page.mdContent, follow, context)
    const isSame = content === page.content && source === page.mdContent
    if (isSame && !mayBeOutdated(page.mdContent)) return page
    try {
      const given = this.parse(content, context)
      const isAsFile = isShownAsLines(given, source, context)
      const mdContent = isAsFile ? source : writeOverSource(given, source, this.lineEnd, context)
      return { ...page, content: withPresentTitles(content, context), mdContent }
    } catch (error) {
      this.report(describeFailure(error, 'page', page.content))
      return page
    }
  }

  /** If the markdown cannot be converted, or holds too much, its lines are shown as they are. */
  private readPage({ content, storedContent }: ConvertedRecord, context: ConversionContext): string {
    const markdown = content ?? ''
    try {
      const stored = storedContent ? this.parse(storedContent, context) : null
      if (stored) context.awaitedImages = listAwaitedImages(stored, context)
      context.addresses = new Map()
      const page = showRenamedOnce(readToShow(markdown, context), context)
      return writePageHtml(stored ? keepStoredDetails(page, stored, context) : page)
    } catch (error) {
      if (!(error instanceof TooManyBlocks)) this.report(describeFailure(error, 'markdown', markdown))
      return markdown
        .split(/\r\n|\n|\r/)
        .map(line => `<p>${escapeText(line)}</p>`)
        .join('')
    }
  }
}
