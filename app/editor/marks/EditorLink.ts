import { InputRule, PasteRule } from '@tiptap/core'
import type { MarkType } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { Link } from '@/shared/pageHtml'
import { useDocumentStore } from '@/store'
import type { EditorContext } from '../EditorContext'
import { headingIn } from '../links/findHeading'
import { openLinkedFile } from '../links/openLinkedFile'
import { openLinkedPage } from '../links/openLinkedPage'
import { usualFile } from '../links/usualFile'
import { readInMarkdown } from '../paste/markdown/readInMarkdown'
import { asPasted } from '../paste/pasting'
import { addressIn, siteIn } from './addresses'
import { hasName, isOwnedAddress } from './addressOwners'
import { followDefinitions } from './followDefinitions'
import { followAddresses } from './followAddresses'

/** "[text](address)", but not "![text](address)", which is an image. */
const typedLink = /(?<!!)\[([^[\]]+)\]\(([^)]+)\)$/
const pastedLink = /(?<!!)\[([^[\]]+)\]\(([^)]+)\)/g
/** Names of files whose ending also exists in web addresses. "README.md" is a file, not a web site. */
const fileName = /^[^/:@?#]+\.(?:md|mov|pl|py|rs|sh|zip)(?:[?#].*)?$/i
/** Whoever pastes markdown means the way to any file or heading by it. */
const anyFile = /^#.|^\.{0,2}\/.|\.\w+(?:[?#].*)?$/

/** Links to the web, to pages and to files. They can be typed or pasted as markdown, or made by pasting an address. */
export function createLink(context: EditorContext) {
  const { services } = context
  return Link.extend({
    // What goes on with a link is told by `followAddresses`.
    inclusive: false,
    keepOnSplit: false,

    addKeyboardShortcuts() {
      return { 'Alt-Enter': () => follow(context, addressAtCaret(this.editor.state.selection, this.type)) }
    },

    addInputRules() {
      return [
        new InputRule({
          find: typedLink,
          handler: ({ state: { tr }, range, match }) => linkText(tr, range, match, this.type, usualFile),
        }),
      ]
    },

    addPasteRules() {
      return [
        readInMarkdown(
          new PasteRule({
            find: pastedLink,
            handler: ({ state: { tr }, range, match }) => void linkText(tr, range, match, this.type, anyFile),
          }),
        ),
      ]
    },

    addProseMirrorPlugins() {
      return [
        followAddresses(this.type),
        pasteLink(this.type, services),
        openLink(context),
        followDefinitions(this.type),
      ]
    },
  })
}

/** An address, or the way to a page, a file or a heading: "My%20plan.md", "../a/b.pdf#c", "#install", "<My plan.md>". */
function findTarget(target: string, file: RegExp | null): string | undefined {
  const path = /^<([^<>]+)>/.exec(target)?.[1] ?? target.split(/\s/, 1)[0]!
  const isFile = file?.test(path) && !/^[a-z][\w+.-]*:/i.test(path)
  const isSite = /^\w/.test(path) && !fileName.test(path)
  return (isSite ? siteIn(path) : null)?.href ?? (isFile ? path : undefined)
}

/** Turns "[text](address)" into a linked "text". If the second part is not an address, it stays as it was typed. */
function linkText(
  tr: Transaction,
  { from, to }: { from: number; to: number },
  match: RegExpMatchArray,
  type: MarkType,
  file: RegExp,
) {
  const [, text = '', target = ''] = match
  // In a program, "actions[name](page.id)" calls a function.
  const isCall = /[\w)\]]/.test(tr.doc.textBetween(from - 1, from))
  const href = findTarget(target, isCall ? null : file)
  if (!href) return null

  tr.delete(from + 1 + text.length, to).delete(from, from + 1)
  tr.addMark(from, from + text.length, type.create({ href }))
  tr.setStoredMarks(tr.selection.$from.marks())
  return undefined
}

/** A pasted address is a link, or links the selected words. A mail address is pasted to be read. */
function pasteLink(type: MarkType, services: EditorContext['services']): Plugin {
  return new Plugin({
    key: new PluginKey('handlePasteLink'),
    props: {
      handlePaste(view, _event, { content }) {
        const { selection, schema, tr } = view.state
        const { $from, from, to, empty } = selection
        const text = content.textBetween(0, content.size, '\n').trim()
        // To look for addresses in a long text takes a while, and no address has a blank.
        const address = /\s/.test(text) ? null : addressIn(text)
        const makesLink = empty ? !isOwnedAddress(text, services) : hasName(view.state) && address?.type !== 'email'
        // Plain text comes with the link in which it is pasted. At the caret it is a part of that, but not over chosen words.
        const marksThere = empty ? [] : $from.marks()
        let isLinked = false
        content.descendants(({ marks }) => void (isLinked ||= type.isInSet(marks)?.isInSet(marksThere) === false))
        if ($from.parent.type.spec.code || address?.value !== text || !makesLink || isLinked) return false

        const link = type.create({ href: address.href })
        if (empty) tr.insert(from, schema.text(text, link.addToSet($from.marks())))
        else tr.addMark(from, to, link).setSelection(Selection.near(tr.doc.resolve(to), -1))
        view.dispatch(asPasted(tr.setStoredMarks(tr.selection.$from.marks()), { isFinished: true }))
        return true
      },
    },
  })
}

/** Opens what the address leads to. False if it leads nowhere. */
function follow(context: EditorContext, address: string, event?: MouseEvent): boolean {
  const { entities, utils } = context.services
  if (!address) return false
  if (isExternal(address)) {
    utils.navigation.openExternalLink(address)
    return true
  }
  if (address.startsWith('#')) {
    // `returnCaret` would take the caret away from there.
    context.nextTick(() => context.utils?.focusHeading(address))
    return true
  }
  const from = entities.page.byId(context.documentId ?? '')
  const page = useDocumentStore().byAddress(address, from)
  if (page) void openLinkedPage(context.services, page, { event, data: headingIn(address) })
  return page !== null || openLinkedFile(context.services, address, from)
}

function openLink(context: EditorContext): Plugin {
  return new Plugin({
    key: new PluginKey('handleClickLink'),
    props: {
      handleClick(view, _position, event) {
        // With Shift, one selects up to there.
        const isFollowed = !event.shiftKey && follow(context, addressOf(view, event), event)
        if (isFollowed) context.editor()?.commands.returnCaret()
        return isFollowed
      },
      handleDOMEvents: {
        // Already opened by `handleClick`. The browser or the window of the desktop would open it a second time.
        click: (view, event) => void (isExternal(addressOf(view, event)) && event.preventDefault()),
      },
    },
  })
}

/** The address of the link in which, or at whose end, the caret is. */
function addressAtCaret({ $from }: Selection, type: MarkType): string {
  const marks = [$from.nodeAfter, $from.nodeBefore].flatMap(node => node?.marks ?? [])
  return String(marks.find(mark => mark.type === type)?.attrs.href ?? '')
}

function addressOf({ dom }: EditorView, { target, button }: MouseEvent): string {
  const link = target instanceof Element ? target.closest('a') : null
  return (button === 0 && dom.contains(link) && link?.getAttribute('href')) || ''
}

/** Whether the address leads out of the application. Others are paths to pages or files of the vault. */
function isExternal(address: string): boolean {
  return /^(?:https?|mailto):/i.test(address)
}
