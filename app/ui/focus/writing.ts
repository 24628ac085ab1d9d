import { computed, shallowReactive, shallowRef, watch } from 'vue'
import { isBelowLayer } from '../layers/layerStack'
import { fieldAt, isWriting } from './fields'

/*
 * The one place that decides about the focus. It follows the focus of the browser and knows the text of each open page
 * (`registerText`). Everybody else asks here:
 *
 * - Before code focuses something that the person did not ask for, such as a page that has finished loading, it asks
 *   `mayTakeFocus`. The answer is no while somebody writes in another field.
 * - When a dialog or button that had the focus goes, `returnFocus` or `returnToText` puts the focus back.
 * - After Escape in a page the text no longer takes the focus by itself (`isTextLeft`).
 *
 * `heldKeys.ts` keeps what is typed while a page or dialog is still opening.
 */

/** The text of an open page, as its editor describes it. One that is not drawn has no element. */
export interface PageText {
  element: () => HTMLElement | undefined
  /** Whether its tab is the active one. */
  isShown: () => boolean
  isEditable: () => boolean
  /** Puts the caret back to where it was. */
  focus: () => void
  /** Gives it the focus with all that was selected in it. */
  goOn: () => void
}

const texts = shallowReactive(new Set<PageText>())
const focused = shallowRef<Element | null>(null)
const wasLeft = shallowRef(false)
/** Elements that got the focus by a click, not by a key. */
const clicked = new WeakSet<Element>()
let isPointerInUse = false
let isHeld = false
let isTextExpected = () => false

/** Whether the caret is in the text of a page. */
export const isTextWritten = computed(() => [...texts].some(text => focused.value && text.element() === focused.value))

/** Whether the person left the text by Escape. Then it does not take the focus back by itself. */
export const isTextLeft = computed(() => wasLeft.value)

export function leaveText(isOnPurpose: boolean): void {
  wasLeft.value = isOnPurpose
}

/** Called once, before the window shows anything. */
export function followFocus(): void {
  const options = { capture: true }
  document.addEventListener('focusin', followActiveElement, options)
  // When another window comes to the front, the event is sent as well, but `activeElement` stays the same.
  document.addEventListener('focusout', followActiveElement, options)
  document.addEventListener('pointerdown', notePress, options)
  document.addEventListener('keydown', ({ key }) => noteKey(key), options)
}

function followActiveElement(): void {
  const { activeElement } = document
  if (activeElement === focused.value) return
  focused.value = activeElement
  if (activeElement) noteClick(activeElement, isPointerInUse)
  if (isTextWritten.value) wasLeft.value = false
}

function notePress(): void {
  isPointerInUse = true
  isHeld = false
}

function noteClick(element: Element, isClicked: boolean): void {
  if (isClicked) clicked.add(element)
  else clicked.delete(element)
}

/** With these keys the person moves on from the clicked element. From then on it counts as chosen by keys. */
function noteKey(key: string): void {
  isPointerInUse = false
  isHeld = false
  if (focused.value && /^(?:Arrow|Page|Home|End|Tab)/.test(key)) clicked.delete(focused.value)
}

/**
 * Whether the focus is on something only because it was clicked. The next letter is then meant for the page, not for
 * that button or list.
 */
export function wasFocusedByPointer(): boolean {
  return focused.value !== null && clicked.has(focused.value)
}

/** Registers the text of an open page. The returned function removes it. */
export function registerText(text: PageText): () => void {
  texts.add(text)
  return () => void texts.delete(text)
}

/** Sets how to find out whether the active tab will have a text. Its editor or the text itself may still be loading. */
export function expectText(isExpected: typeof isTextExpected): void {
  isTextExpected = isExpected
}

const shownText = (): PageText | undefined => [...texts].find(text => text.isShown())

export function isTextOnItsWay(): boolean {
  return isTextExpected() && !shownText()
}

/**
 * For tabs that close by themselves, as that of a deleted page does. Whoever deletes pages by keys, in the sidebar for
 * example, goes on there: the page that is shown next takes neither the focus nor the next keys.
 */
export function holdFocus(): void {
  isHeld = true
}

/** Whether what is shown now came by itself, and the person has done nothing since. */
export const isFocusHeld = () => isHeld

const panelOf = (element: Element) => element.closest('[role="tabpanel"]')

function worksBesideTabs(): boolean {
  const { activeElement } = document
  const isBeside = activeElement !== null && activeElement !== document.body && !panelOf(activeElement)
  return isBeside && !clicked.has(activeElement)
}

/**
 * Whether code may focus the element although the person did not ask for it. No, if somebody is writing in another
 * field, or if a dialog or menu lies above the element.
 *
 * Exception: when the active tab changes, the caret may move from the page in one group of tabs to the page in the
 * other.
 */
export function mayTakeFocus(element: Element): boolean {
  if (isBelowLayer(element)) return false
  if (isHeld && worksBesideTabs()) return false
  const field = fieldAt(document.activeElement)
  if (!field || field === element) return true
  const panel = panelOf(field)
  return panel !== null && panel !== panelOf(element)
}

/** Puts the caret into the text of the active tab. False if there is none, or if it may not take the focus. */
export function returnToText(): boolean {
  const text = shownText()
  const element = text?.element()
  if (!text?.isEditable() || !element || !mayTakeFocus(element)) return false
  text.focus()
  return true
}

/** For the sidebar. A click on the entry of what is shown already leads into its text, and leaves that as it is. */
export function goOnInText(press: MouseEvent): void {
  const entry = (press.target as Element).closest('[aria-current="page"], [role="treeitem"][aria-selected="true"]')
  // The name of a page can be a field, too.
  if (!entry || fieldAt(press.target)) return
  if (isTextWritten.value) return press.preventDefault()
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  if (returnToText()) press.preventDefault()
}

/**
 * Puts the focus back to where it was before. Without such a place it goes to the text, unless the person left that by
 * Escape.
 */
export function returnFocus(place: HTMLElement | null): void {
  if (place) {
    const wasClicked = clicked.has(place)
    const text = [...texts].find(text => text.element() === place)
    // The browser alone would put the caret at the start of the page, and the next letter would stand there.
    if (text) text.goOn()
    else place.focus({ preventScroll: true })
    return noteClick(place, wasClicked)
  }
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  if (!wasLeft.value) returnToText()
}

/**
 * Resolves when an action has led to a place for writing: a field, a dialog or the text of the active tab. A text that
 * takes no caret is there once it is shown.
 */
export async function whenArrived(): Promise<void> {
  // Dialogs and fields that focus themselves do so in this pause.
  await new Promise(resolve => setTimeout(resolve))
  if (isBelowLayer(document.body) || isWriting() || returnToText() || !isTextOnItsWay()) return
  await new Promise<void>(resolve => {
    const arrive = (): void => {
      document.removeEventListener('focusin', enter)
      stop()
      resolve()
    }
    const enter = ({ target }: FocusEvent): void => void (fieldAt(target) && arrive())
    const stop = watch(isTextOnItsWay, arrive)
    document.addEventListener('focusin', enter)
  })
  return whenArrived()
}
