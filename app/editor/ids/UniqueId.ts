import {
  combineTransactionSteps,
  Extension,
  findChildrenInRange,
  getChangedRanges,
  type NodeWithPos,
} from '@tiptap/core'
import { isHistoryTransaction } from '@tiptap/pm/history'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { blockIdAttribute } from '@/shared/pageHtml'
import { comesBack } from '../paste/PastedBack'
import { createPastedIds } from './pastedIds'

export interface UniqueIdOptions {
  attributeName: string
  /** Names of the nodes that get ids. */
  types: string[]
  generateID(): string
  /** Of the tasks that were cut out, those that are on no page any more. They keep their ids when they are pasted. */
  findMovedTasks(cutIds: readonly string[]): readonly string[]
  /**
   * Whether a task is on another page. Example: a task is cut here, pasted there, and the cutting is undone, or pasted
   * back here, too. The one that comes back needs a new id.
   */
  isOnOtherPage(id: string): boolean
  /** Changes for which this returns false give no ids. */
  filterTransaction: ((transaction: Transaction) => boolean) | null
}

/**
 * Gives each block an id that it keeps. Copies get ids of their own: two tasks with the same id would share one record.
 */
export const UniqueId = Extension.create<UniqueIdOptions>({
  name: 'uniqueID',
  priority: 10_000,

  addOptions: () => ({
    attributeName: 'id',
    types: [],
    generateID: () => crypto.randomUUID(),
    findMovedTasks: () => [],
    isOnOtherPage: () => false,
    filterTransaction: null,
  }),

  addGlobalAttributes() {
    return [{ types: this.options.types, attributes: { [this.options.attributeName]: blockIdAttribute } }]
  },

  /** Blocks of the opened page without ids get some. This is not undone by Ctrl+Z, since the person did not do it. */
  onCreate() {
    const { state, view } = this.editor
    const transaction = state.tr.setMeta('addToHistory', false)
    state.doc.descendants((node, pos) => {
      if (isWithoutId(node, this.options)) giveId(transaction, pos, this.options)
    })
    if (transaction.docChanged) view.dispatch(transaction)
  },

  addProseMirrorPlugins() {
    const { options } = this
    return [
      new Plugin({
        key: new PluginKey('uniqueID'),
        appendTransaction: (transactions, before, after) => renewIds(transactions, before, after, options),
        ...createPastedIds(options),
      }),
    ]
  },
})

type IdOptions = Omit<UniqueIdOptions, 'findMovedTasks'>

function renewIds(
  transactions: readonly Transaction[],
  before: EditorState,
  after: EditorState,
  options: IdOptions,
): Transaction | null {
  const { types, attributeName, filterTransaction, isOnOtherPage } = options
  if (!transactions.some(({ docChanged }) => docChanged) || before.doc.eq(after.doc)) return null
  if (filterTransaction && !transactions.every(filterTransaction)) return null

  const change = combineTransactionSteps(before.doc, [...transactions])
  const nodes = getChangedRanges(change).flatMap(({ newRange }) =>
    findChildrenInRange(after.doc, newRange, ({ type }) => types.includes(type.name)),
  )
  const repeated = repeatedIds(nodes, attributeName)
  const toOldDocument = change.mapping.invert()
  const isBack = transactions.some(each => isHistoryTransaction(each) || each.getMeta(comesBack))

  const transaction = after.tr
  for (const { pos } of nodes) {
    // The current node is read, not the found one: changed ranges can overlap, and a block may have got its id a moment
    // ago.
    const id: unknown = transaction.doc.nodeAt(pos)?.attrs[attributeName]
    const isNew = () => toOldDocument.mapResult(pos).deleted
    const isTaken = repeated.has(id) || (isBack && isOnOtherPage(String(id)))
    if (id === null || (isTaken && isNew())) giveId(transaction, pos, options)
  }
  return transaction.docChanged ? transaction : null
}

function repeatedIds(nodes: readonly NodeWithPos[], attributeName: string): Set<unknown> {
  const byPosition = new Map(nodes.map(({ node, pos }) => [pos, node.attrs[attributeName] as unknown]))
  const found = new Set<unknown>()
  const repeated = new Set<unknown>()
  for (const id of byPosition.values()) {
    if (id !== null && found.has(id)) repeated.add(id)
    found.add(id)
  }
  return repeated
}

function isWithoutId(node: NodeWithPos['node'], { types, attributeName }: IdOptions): boolean {
  return types.includes(node.type.name) && node.attrs[attributeName] === null
}

function giveId(transaction: Transaction, pos: number, { attributeName, generateID }: IdOptions): void {
  transaction.setNodeAttribute(pos, attributeName, generateID())
}
