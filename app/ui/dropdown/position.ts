import { flip, offset, shift, size, type Middleware } from '@floating-ui/vue'
import type { ComponentPublicInstance } from 'vue'
import type { AnchorRectangle, DropdownAnchor, PositionModifier, PositionOptions } from './DropdownService'

const edge = 8

type ModifierName = PositionModifier['name']
type ModifierOptions<Name extends ModifierName> = Extract<PositionModifier, { name: Name }>['options']

function optionsOf<Name extends ModifierName>(
  modifiers: PositionModifier[],
  name: Name,
): ModifierOptions<Name> | undefined {
  return modifiers.find(modifier => modifier.name === name)?.options as ModifierOptions<Name> | undefined
}

/** Whatever is asked, nothing leaves the window: what does not fit flips, moves along the edge and then shrinks. */
export function createMiddleware({ modifiers = [] }: PositionOptions): Middleware[] {
  const [along, away] = optionsOf(modifiers, 'offset')?.offset ?? [0, 4]
  const { fallbackPlacements, boundary } = optionsOf(modifiers, 'flip') ?? {}
  const padding = optionsOf(modifiers, 'preventOverflow')?.padding ?? edge

  return [
    offset({ mainAxis: away, crossAxis: along }),
    flip({ fallbackPlacements, boundary: boundary ?? undefined, padding: edge }),
    shift({ padding, boundary: document.documentElement, crossAxis: false }),
    size({
      padding: edge,
      apply({ availableHeight, elements }) {
        elements.floating.style.setProperty('--available-height', `${Math.max(availableHeight, 120)}px`)
      },
    }),
  ]
}

function isComponent(anchor: DropdownAnchor): anchor is ComponentPublicInstance {
  return '$el' in anchor
}

export function anchorElement(anchor: DropdownAnchor): Element | null {
  const candidate: unknown = isComponent(anchor) ? anchor.$el : anchor
  return candidate instanceof Element ? candidate : null
}

/** An anchor that is drawn anew while its dropdown is open leaves the page; the dropdown then stays in its place. */
export function createReference(anchor: DropdownAnchor) {
  const element = anchorElement(anchor)
  if (!element) return anchor as AnchorRectangle & { getBoundingClientRect(): DOMRect }

  let last = element.getBoundingClientRect()
  return {
    contextElement: element,
    getBoundingClientRect() {
      if (element.isConnected) last = element.getBoundingClientRect()
      return last
    },
  }
}
