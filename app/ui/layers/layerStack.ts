/** Anything that lies above the page until it is closed: dropdowns, context menus, modals. */
export interface Layer {
  element: () => HTMLElement | null | undefined
  kind: 'menu' | 'modal'
  closesOnEscape: () => boolean
  close: () => void
  /** Where the focus was before. */
  opener?: () => HTMLElement | null
}

interface StackedLayer {
  layer: Layer
  zIndex: number
}

const stack: StackedLayer[] = []
let highest = 1000

/** A place above all that was opened or shown before; higher is nearer to the user. */
export function takePlace(): number {
  return ++highest
}

/** Returns the new layer's place. */
export function openLayer(layer: Layer): number {
  if (!stack.length) window.addEventListener('keydown', handleKey, { capture: true })
  const zIndex = takePlace()
  stack.push({ layer, zIndex })
  return zIndex
}

export function removeLayer(layer: Layer): void {
  const index = stack.findIndex(stacked => stacked.layer === layer)
  if (index !== -1) stack.splice(index, 1)
  if (!stack.length) window.removeEventListener('keydown', handleKey, { capture: true })
}

function holderOf(element: EventTarget | null): StackedLayer | undefined {
  return element instanceof Node ? stack.findLast(({ layer }) => layer.element()?.contains(element)) : undefined
}

export function layerAround(element: Element): Element | null {
  return holderOf(element)?.layer.element() ?? null
}

/** The place of the topmost layer that holds the element; 0 for the page below all of them. */
export function placeOf(element: EventTarget | null): number {
  return holderOf(element)?.zIndex ?? 0
}

/** A dialog lies above the element, or a menu that has the focus. */
export function isBelowLayer(element: Element): boolean {
  const place = placeOf(element)
  const dialogAbove = stack.some(({ layer, zIndex }) => layer.kind === 'modal' && zIndex > place)
  return dialogAbove || placeOf(document.activeElement) > place
}

/**
 * The focused element. Once that has gone, it is the dialog around it while this is open, and otherwise what was focused
 * before the menu or dialog.
 */
export function rememberFocus(): () => HTMLElement | null {
  const focused = document.activeElement
  const holder = holderOf(focused)?.layer
  return () => {
    if (focused instanceof HTMLElement && focused !== document.body && focused.isConnected) return focused
    return dialogOf(holder) ?? holder?.opener?.() ?? null
  }
}

function dialogOf(layer: Layer | undefined): HTMLElement | null | undefined {
  return layer?.element()?.querySelector<HTMLElement>('[role="dialog"]')
}

export function isInMenu(element: Element): boolean {
  return stack.some(({ layer }) => layer.kind === 'menu' && layer.element()?.contains(element))
}

export function isTopLayer(layer: Layer): boolean {
  return stack.at(-1)?.layer === layer
}

/** Runs before everything else that listens for these keys, so that one press closes one layer. */
function handleKey(event: KeyboardEvent): void {
  if (event.isComposing) return
  if (event.key === 'Escape') closeTop(event)
  else if (event.key === 'Tab' && !placeOf(event.target)) setTimeout(returnFocusToDialog)
}

/** What had the focus may have left the dialog, such as a deleted row. The page behind must not get it. */
function returnFocusToDialog(): void {
  const top = stack.at(-1)?.layer
  if (top?.kind === 'modal' && !placeOf(document.activeElement)) dialogOf(top)?.focus()
}

/** The content of a layer with the focus may need the key for itself first: then the layer hears it at its own edge. */
function closeTop(event: KeyboardEvent): void {
  for (const { layer } of stack.toReversed()) {
    if (event.target instanceof Node && layer.element()?.contains(event.target)) return
    if (!layer.closesOnEscape()) {
      if (layer.kind === 'modal') return
      continue
    }
    event.preventDefault()
    event.stopImmediatePropagation()
    layer.close()
    return
  }
}
