import { InputRule, PasteRule } from '@tiptap/core'
import type { MarkType } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { find } from 'linkifyjs'
import { Link } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { isOwnedAddress } from './addressOwners'

/** Behind an exclamation mark it is an image, which may itself be linked. */
const typedLink = /(?<!!)\[([^[\]]+)\]\(([^)]+)\)$/
const pastedLink = /(?<!!)\[([^[\]]+)\]\(([^)]+)\)/g

/** Links can be written as in markdown, and pasted. */
export function createLink({ services }: EditorContext) {
  return Link.extend({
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
      return [exceptAfterPaste(linkTyped!), pasteLink(this.type, services), openLink(services)]
    },
  }).configure({ openOnClick: false, linkOnPaste: false })
}

function addressIn(text: string): string | undefined {
  return find(text, 'url')[0]?.href
}

/** Leaves the text of "[text](address)". What is no address stays as it was written. */
function linkText(
  tr: Transaction,
  { from, to }: { from: number; to: number },
  match: RegExpMatchArray,
  type: MarkType,
) {
  const [, text = '', target = ''] = match
  const href = addressIn(target)
  if (!href) return null

  tr.delete(from + 1 + text.length, to).delete(from, from + 1)
  tr.addMark(from, from + text.length, type.create({ href })).removeStoredMark(type)
  return undefined
}

/** The engine links addresses when a blank is typed behind them. In pasted text they stay as they are. */
function exceptAfterPaste({ spec }: Plugin<unknown>): Plugin {
  return new Plugin({
    ...spec,
    appendTransaction(transactions, before, after) {
      const isPaste = transactions.some(transaction => transaction.getMeta('uiEvent') === 'paste')
      return isPaste ? null : spec.appendTransaction?.call(this, transactions, before, after)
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
        const [link] = find(text, 'url')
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

function openLink({ utils }: EditorContext['services']): Plugin {
  return new Plugin({
    key: new PluginKey('handleClickLink'),
    props: {
      handleClick(view, _position, event) {
        const address = addressToOpen(view, event)
        if (!address) return false
        utils.navigation.openExternalLink(address)
        return true
      },
      handleDOMEvents: {
        // The browser, or the desktop's window, would open the link once more.
        click: (view, event) => void (addressToOpen(view, event) && event.preventDefault()),
      },
    },
  })
}

/** Other links lead nowhere from here: to files beside the page, or to a place in it. */
function addressToOpen({ dom }: EditorView, { target, button }: MouseEvent): string | null {
  const link = target instanceof Element ? target.closest('a') : null
  const address = link?.getAttribute('href') ?? ''
  return button === 0 && dom.contains(link) && /^(?:https?|mailto):/i.test(address) ? address : null
}
