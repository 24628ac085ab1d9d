import { fieldAt } from './fields'

/** A click that waits for its turn behind keys. What was clicked may have moved by then: the click follows it. */
export class HeldPress {
  private readonly target: EventTarget | null
  private readonly place: DOMRect | undefined

  constructor(private readonly event: MouseEvent) {
    this.target = event.composedPath()[0] ?? null
    this.place = boxOf(this.target)
  }

  repeat(): void {
    const { target, place } = this
    const present = boxOf(target)
    if (!target || !place || !present || !(target as Node).isConnected) return
    const clientX = this.event.clientX + present.left - place.left
    const clientY = this.event.clientY + present.top - place.top
    const { ctrlKey, metaKey, shiftKey, altKey } = this.event
    const common = { ctrlKey, metaKey, shiftKey, altKey, clientX, clientY, detail: 1 }
    const send = (Kind: typeof MouseEvent, name: string, buttons: number) =>
      target.dispatchEvent(new Kind(name, { ...common, buttons, bubbles: true, cancelable: true, composed: true }))

    const isPointerTaken = !send(PointerEvent, 'pointerdown', 1)
    const isMouseTaken = !send(MouseEvent, 'mousedown', 1)
    // The browser does this by itself only for what a person does.
    if (!isPointerTaken && !isMouseTaken) putCaret(target, clientX, clientY)
    send(PointerEvent, 'pointerup', 0)
    send(MouseEvent, 'mouseup', 0)
    send(PointerEvent, 'click', 0)
  }
}

function boxOf(target: EventTarget | null): DOMRect | undefined {
  return target instanceof Element ? target.getBoundingClientRect() : undefined
}

function putCaret(target: EventTarget, x: number, y: number): void {
  const field = fieldAt(target)
  const focusable = field ?? (target as Element).closest<HTMLElement>('button, a[href], [tabindex]')
  if (!focusable) return (document.activeElement as HTMLElement | null)?.blur()
  focusable.focus({ preventScroll: true })
  if (field?.isContentEditable) getSelection()?.collapse(...caretAt(x, y))
}

function caretAt(x: number, y: number): [Node | null, number] {
  // Some browsers have only the one, and some only the other.
  if ('caretPositionFromPoint' in document) {
    const position = document.caretPositionFromPoint(x, y)
    return [position?.offsetNode ?? null, position?.offset ?? 0]
  }
  const range = (document as Document).caretRangeFromPoint(x, y)
  return [range?.startContainer ?? null, range?.startOffset ?? 0]
}
