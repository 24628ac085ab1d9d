import { InputRule, PasteRule } from '@tiptap/core'
import type { MarkType } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Selection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { find } from 'linkifyjs'
import { Link } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { findLinkedPage } from '../links/findLinkedPage'
import { openLinkedFile } from '../links/openLinkedFile'
import { openLinkedPage } from '../links/openLinkedPage'
import { isTyping } from '../suggestions/isTyping'
import { isOwnedAddress } from './addressOwners'
import { followDefinitions } from './followDefinitions'

/** Behind an exclamation mark it is an image, which may itself be linked. */
const typedLink = /(?<!!)\[([^[\]]+)\]\(([^)]+)\)$/
const pastedLink = /(?<!!)\[([^[\]]+)\]\(([^)]+)\)/g
/** Their endings are those of countries, too, but "README.md" is no web site. */
const fileName = /^[^/:@?#]+\.(?:md|mov|pl|py|rs|sh|zip)(?:[?#].*)?$/i

/** Links can be written as in markdown, and pasted. */
export function createLink(context: EditorContext) {
  const { services } = context
  return Link.extend({
    addKeyboardShortcuts() {
      return { 'Alt-Enter': () => follow(context, addressAtCaret(this.editor.state.selection, this.type)) }
    },

    addInputRules() {
      return [
        new InputRule({
          find: typedLink,
          handler: ({ state: { tr }, range, match }) => linkText(tr, range, match, this.type),
        }),
      ]
    },

    addPasteRules() {
      return [
        new PasteRule({
          find: pastedLink,
          handler: ({ state: { tr }, range, match }) => void linkText(tr, range, match, this.type),
        }),
      ]
    },

    addProseMirrorPlugins() {
      const [linkTyped] = this.parent!()
      return [
        onlyWhileTyping(linkTyped!),
        pasteLink(this.type, services),
        openLink(context),
        followDefinitions(this.type),
      ]
    },
  }).configure({
    openOnClick: false,
    linkOnPaste: false,
    shouldAutoLink: address => !fileName.test(address) && Link.options.shouldAutoLink(address),
  })
}

function addressIn(text: string) {
  return find(text, 'url').find(({ value }) => !fileName.test(value))
}

/** Leaves the text of "[text](address)". What is no address stays as it was written. */
function linkText(
  tr: Transaction,
  { from, to }: { from: number; to: number },
  match: RegExpMatchArray,
  type: MarkType,
) {
  const [, text = '', target = ''] = match
  const href = addressIn(target)?.href
  if (!href) return null

  tr.delete(from + 1 + text.length, to).delete(from, from + 1)
  tr.addMark(from, from + text.length, type.create({ href })).removeStoredMark(type)
  return undefined
}

/** The engine links addresses when a blank is typed behind them. What is pasted or undone stays as it is. */
function onlyWhileTyping({ spec }: Plugin<unknown>): Plugin {
  return new Plugin({
    ...spec,
    appendTransaction(transactions, before, after) {
      const causes = transactions.map(transaction => {
        return (transaction.getMeta('appendedTransaction') as Transaction | undefined) ?? transaction
      })
      return causes.every(isTyping) ? spec.appendTransaction?.call(this, transactions, before, after) : null
    },
  })
}

/** A pasted address links the selected words, or itself. */
function pasteLink(type: MarkType, services: EditorContext['services']): Plugin {
  return new Plugin({
    key: new PluginKey('handlePasteLink'),
    props: {
      handlePaste({ state, dispatch }, _event, { content }) {
        const { selection, schema, tr } = state
        if (selection.$from.parent.type.spec.code) return false

        const text = content.textBetween(0, content.size, '\n').trim()
        const link = addressIn(text)
        if (link?.value !== text || isOwnedAddress(text, services)) return false
        let isLinked = false
        content.descendants(({ marks }) => void (isLinked ||= type.isInSet(marks) !== undefined))
        if (isLinked) return false

        const mark = type.create({ href: link.href })
        if (selection.empty) tr.replaceSelectionWith(schema.text(text, [...selection.$from.marks(), mark]), false)
        else tr.addMark(selection.from, selection.to, mark)
        dispatch(tr.removeStoredMark(type).scrollIntoView())
        return true
      },
    },
  })
}

/** Whether the address leads anywhere. */
function follow(context: EditorContext, address: string, event?: MouseEvent): boolean {
  const { entities, utils } = context.services
  if (!address) return false
  if (isExternal(address)) {
    utils.navigation.openExternalLink(address)
    return true
  }
  const from = entities.page.byId(context.documentId ?? '')
  const page = findLinkedPage(address, from, entities.page.list())
  if (page) void openLinkedPage(context.services, page, { event })
  return page !== undefined || openLinkedFile(context.services, address, from)
}

function openLink(context: EditorContext): Plugin {
  return new Plugin({
    key: new PluginKey('handleClickLink'),
    props: {
      handleClick: (view, _position, event) => follow(context, addressOf(view, event), event),
      handleDOMEvents: {
        // The browser, or the desktop's window, would open the link once more.
        click: (view, event) => void (isExternal(addressOf(view, event)) && event.preventDefault()),
      },
    },
  })
}

/** The caret is in the link, or at one of its ends. */
function addressAtCaret({ $from }: Selection, type: MarkType): string {
  const marks = [$from.nodeAfter, $from.nodeBefore].flatMap(node => node?.marks ?? [])
  return String(marks.find(mark => mark.type === type)?.attrs.href ?? '')
}

function addressOf({ dom }: EditorView, { target, button }: MouseEvent): string {
  const link = target instanceof Element ? target.closest('a') : null
  return (button === 0 && dom.contains(link) && link?.getAttribute('href')) || ''
}

/** Others lead to pages by their files, or nowhere from here: to other files, or to a place in the page. */
function isExternal(address: string): boolean {
  return /^(?:https?|mailto):/i.test(address)
}
