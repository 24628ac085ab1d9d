import { computed, shallowReactive, shallowRef } from 'vue'
import { isBelowLayer } from '../layers/layerStack'
import { fieldAt, isWriting } from './fields'

/*
 * Who is being written in, as the browser reports it. What would take the focus by itself asks here first, and what has
 * lost it comes back here: to the text of the shown tab.
 */

/** The text of an open page. */
export interface PageText {
  element: () => HTMLElement | undefined
  /** Its tab is the one in use. */
  isShown: () => boolean
  isEditable: () => boolean
  /** Brings the caret back to where it was. */
  focus: () => void
}

const texts = shallowReactive(new Set<PageText>())
const focused = shallowRef<Element | null>(null)
const wasLeft = shallowRef(false)
/** What got the focus by a press of the pointer. */
const pressed = new WeakSet<Element>()
let isPointerInUse = false
let isTextExpected = (): boolean => false

/** The caret is in the text of a page. */
export const isTextWritten = computed(() => [...texts].some(text => focused.value && text.element() === focused.value))

/** The person left the text on purpose: it does not take the focus back by itself. */
export const isTextLeft = computed(() => wasLeft.value)

export function leaveText(isOnPurpose: boolean): void {
  wasLeft.value = isOnPurpose
}

/** Begins to listen. The window does so once, before it shows anything. */
export function followFocus(): void {
  const options = { capture: true }
  document.addEventListener('focusin', look, options)
  // With a look into another window the focus stays where it is.
  document.addEventListener('focusout', look, options)
  document.addEventListener('pointerdown', () => (isPointerInUse = true), options)
  document.addEventListener('keydown', ({ key }) => noteKey(key), options)
}

function look(): void {
  const { activeElement } = document
  if (activeElement === focused.value) return
  focused.value = activeElement
  if (activeElement) notePress(activeElement, isPointerInUse)
  if (isTextWritten.value) wasLeft.value = false
}

function notePress(element: Element, isPressed: boolean): void {
  if (isPressed) pressed.add(element)
  else pressed.delete(element)
}

/** Whoever goes on from a pressed control with these keys means it from then on. */
function noteKey(key: string): void {
  isPointerInUse = false
  if (focused.value && /^(?:Arrow|Page|Home|End|Tab)/.test(key)) pressed.delete(focused.value)
}

/** A control that was pressed has the focus too, but nobody means it with the next letter. */
export function wasFocusedByPointer(): boolean {
  return focused.value !== null && pressed.has(focused.value)
}

/** A text takes part while it is open. Returns its way out. */
export function joinTexts(text: PageText): () => void {
  texts.add(text)
  return () => void texts.delete(text)
}

/** The window's frame tells whether the shown tab has a text, which can still be on its way. */
export function expectText(isExpected: () => boolean): void {
  isTextExpected = isExpected
}

const shownText = (): PageText | undefined => [...texts].find(text => text.isShown())

export function isTextOnItsWay(): boolean {
  return isTextExpected() && !shownText()
}

/**
 * For what happens by itself, such as a page that has been read. Whoever writes in a field goes on there; only from one
 * tab to the next does the caret move along.
 */
export function mayTakeFocus(element: Element): boolean {
  if (isBelowLayer(element)) return false
  const field = fieldAt(document.activeElement)
  if (!field || field === element) return true
  const panel = field.closest('[role="tabpanel"]')
  return panel !== null && panel !== element.closest('[role="tabpanel"]')
}

/** Where the focus belongs when what held it has gone. False where there is no text, or something lies above it. */
export function returnToText(): boolean {
  const text = shownText()
  const element = text?.element()
  if (!text?.isEditable() || !element || !mayTakeFocus(element)) return false
  text.focus()
  return true
}

/** Back to where somebody was before; once that has gone, to the text, unless they left it on purpose. */
export function returnFocus(place: HTMLElement | null): void {
  if (place) {
    const wasPressed = pressed.has(place)
    place.focus({ preventScroll: true })
    return notePress(place, wasPressed)
  }
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  if (!wasLeft.value) returnToText()
}

/** Resolves when an action has led to its place: to a field, a dialog or the text of the shown tab. */
export async function whenArrived(): Promise<void> {
  // What takes the focus by itself does so first.
  await new Promise(resolve => setTimeout(resolve))
  if (isBelowLayer(document.body) || isWriting() || returnToText() || !isTextOnItsWay()) return
  await new Promise<void>(resolve => {
    const listening = new AbortController()
    const arrive = ({ target }: FocusEvent): void => {
      if (!fieldAt(target)) return
      listening.abort()
      resolve()
    }
    document.addEventListener('focusin', arrive, { signal: listening.signal })
  })
}
