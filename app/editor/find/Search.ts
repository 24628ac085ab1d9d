import { Extension, type Command, type Range } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { minBy } from 'lodash-es'
import { findMatches } from './findMatches'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    search: {
      setSearchTerm: (term: string) => ReturnType
      selectNextResult: () => ReturnType
      selectPrevResult: () => ReturnType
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
}

const key = new PluginKey<SearchState>('search')
const noSearch: SearchState = { searchTerm: '', results: [], selected: undefined, highlights: DecorationSet.empty }

export function searchStateOf(state: EditorState): SearchState {
  return key.getState(state) ?? noSearch
}

/** Highlights the matches of a search term in the page and moves from one to the next. */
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
  const asked = transaction.getMeta(key) as SearchStep | undefined
  if (!asked && !transaction.docChanged) return before
  const { term: searchTerm = before.searchTerm, step = 0 } = asked ?? {}
  if (!searchTerm) return noSearch

  const results = findMatches(transaction.doc, searchTerm)
  const start = transaction.mapping.map(before.selected?.from ?? 0)
  const nearest = minBy(results, ({ from }) => Math.abs(from - start))
  const selected = nearest && results.at((results.indexOf(nearest) + step) % results.length)
  return { searchTerm, results, selected, highlights: highlight(transaction.doc, results, selected) }
}

function highlight(doc: Node, results: Range[], selected: Range | undefined): DecorationSet {
  const classOf = (match: Range) => (match === selected ? 'search-result-selected' : 'search-result')
  return DecorationSet.create(
    doc,
    results.map(match => Decoration.inline(match.from, match.to, { class: classOf(match) })),
  )
}
