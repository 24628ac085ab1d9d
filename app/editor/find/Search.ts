import { Extension, type Command, type Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, Selection, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { minBy } from 'lodash-es'
import { findMatches } from './findMatches'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    search: {
      setSearchTerm: (term: string) => ReturnType
      selectNextResult: () => ReturnType
      selectPrevResult: () => ReturnType
      /** Lights up the words to which a search has led, and puts the caret behind the last one. */
      showFound: (words: readonly Range[]) => ReturnType
    }
  }
}

export interface SearchState {
  searchTerm: string
  results: Range[]
  /** Undefined if nothing was found. */
  selected: Range | undefined
  highlights: DecorationSet
}

interface SearchStep {
  term?: string
  step?: number
  found?: readonly Range[]
}

const key = new PluginKey<SearchState>('search')
const noSearch: SearchState = { searchTerm: '', results: [], selected: undefined, highlights: DecorationSet.empty }

export function searchStateOf(state: EditorState): SearchState {
  return key.getState(state) ?? noSearch
}

/**
 * Highlights the matches of a search term in the page and moves from one to the next. The words to which a search has led
 * are lit until somebody writes, goes elsewhere or searches again. They are never selected: the next letter would take
 * their place.
 */
export const Search = Extension.create({
  name: 'search',

  addCommands() {
    const send =
      (step: SearchStep): Command =>
      ({ tr }) =>
        Boolean(tr.setMeta(key, step))
    return {
      setSearchTerm: term => send({ term }),
      selectNextResult: () => send({ step: 1 }),
      selectPrevResult: () => send({ step: -1 }),
      showFound: found => props => {
        props.tr.setSelection(Selection.near(props.tr.doc.resolve(found.at(-1)!.to)))
        return send({ found })(props)
      },
    }
  },

  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: { init: () => noSearch, apply: searchAgain },
      props: { decorations: state => searchStateOf(state).highlights },
    }),
  ],
})

/** Searches again after a change. The selected match is the one nearest to the former one. */
function searchAgain(transaction: Transaction, before: SearchState): SearchState {
  const { doc, docChanged, selectionSet } = transaction
  const asked = transaction.getMeta(key) as SearchStep | undefined
  const { term: searchTerm = before.searchTerm, step = 0, found } = asked ?? {}
  if (found) return { ...noSearch, highlights: highlight(doc, found, found) }
  if (!searchTerm) return before.searchTerm || docChanged || selectionSet ? noSearch : before
  if (!asked && !docChanged) return before

  const results = findMatches(doc, searchTerm)
  const start = transaction.mapping.map(before.selected?.from ?? 0)
  const nearest = minBy(results, ({ from }) => Math.abs(from - start))
  const selected = nearest && results.at((results.indexOf(nearest) + step) % results.length)
  return { searchTerm, results, selected, highlights: highlight(doc, results, [selected]) }
}

function highlight(doc: Node, results: readonly Range[], selected: readonly (Range | undefined)[]): DecorationSet {
  const lit = results.map(match => {
    const { from, to } = match
    const look = { class: selected.includes(match) ? 'search-result-selected' : 'search-result' }
    return doc.nodeAt(from)?.isBlock ? Decoration.node(from, to, look) : Decoration.inline(from, to, look)
  })
  return DecorationSet.create(doc, lit)
}
