import { Extension } from '@tiptap/core'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { shallowReactive, watch } from 'vue'
import { LoadingIcon } from '@/ui/icons'
import type { EditorContext } from '../EditorContext'
import { iconElement } from '../iconElement'
import { isInList } from '../lists/insertBesideList'

/** A place in a page where an answer of the assistant will stand. */
export interface AwaitedAnswer {
  pageId: string | null
  /** As it was when the page was last shown. */
  position: number
  /** What is seen there until the answer comes. */
  sign: string
}

/** They outlive the editor: a person can leave the page and come back. */
const awaited = shallowReactive(new Set<AwaitedAnswer>())

const key = new PluginKey<ReadonlyMap<AwaitedAnswer, number>>('awaited-answers')

/** Answers how to end it. */
export function awaitAnswer(answer: AwaitedAnswer): () => void {
  awaited.add(answer)
  return () => void awaited.delete(answer)
}

/** The position, or the end of a page that has become shorter. */
export function resolveAnswer(doc: Node, position: number): ResolvedPos {
  return doc.resolve(Math.min(position, doc.content.size))
}

/** Behind the block or the item that holds the position. */
export function placeBehindBlock($place: ResolvedPos): number {
  if (isInList($place)) return $place.after(-1)
  return $place.depth > 0 ? $place.after(1) : $place.pos
}

/** Shows where answers will stand. The signs are no part of the page, so nothing is left of them if velnor is closed. */
export function createAwaitedAnswers(context: EditorContext) {
  const answersHere = () => [...awaited].filter(({ pageId }) => pageId === context.documentId)
  const findPlaces = () => new Map(answersHere().map(answer => [answer, answer.position]))

  function follow(view: EditorView): () => void {
    const showAll = () => {
      const shown = key.getState(view.state)!
      const answers = answersHere()
      if (answers.length === shown.size && answers.every(answer => shown.has(answer))) return
      view.dispatch(view.state.tr.setMeta(key, true))
    }
    showAll()
    return watch(answersHere, showAll, { flush: 'sync' })
  }

  const plugin = new Plugin<ReadonlyMap<AwaitedAnswer, number>>({
    key,
    state: {
      init: findPlaces,
      apply(transaction, places) {
        if (transaction.getMeta(key)) return findPlaces()
        if (!transaction.docChanged || places.size === 0) return places
        return new Map([...places].map(([answer, place]) => [answer, transaction.mapping.map(place, -1)]))
      },
    },
    props: {
      decorations(state) {
        const places = [...key.getState(state)!]
        const findPlace = (position: number) => placeBehindBlock(resolveAnswer(state.doc, position))
        const drawAll = () => places.map(([{ sign }, position]) => drawSign(findPlace(position), sign))
        return places.length > 0 ? DecorationSet.create(state.doc, drawAll()) : null
      },
    },
    view: view => ({
      update: ({ state }) => key.getState(state)!.forEach((place, answer) => (answer.position = place)),
      destroy: context.whileShown.run(() => follow(view)),
    }),
  })
  return Extension.create({ name: 'awaited-answers', addProseMirrorPlugins: () => [plugin] })
}

function drawSign(place: number, sign: string): Decoration {
  function toDOM(): HTMLElement {
    const element = document.createElement('div')
    element.className = 'awaited-answer'
    element.setAttribute('role', 'status')
    element.append(iconElement(LoadingIcon, 12), sign)
    return element
  }
  return Decoration.widget(place, toDOM, { key: sign, side: -1 })
}
