import { inject, onBeforeUnmount, provide, type InjectionKey, type ShallowRef } from 'vue'
import { returnFocus } from '../focus/writing'
import { isTopLayer, openLayer, rememberFocus, removeLayer, type Layer } from './layerStack'

interface LayerOptions extends Omit<Layer, 'element' | 'opener'> {
  element: Readonly<ShallowRef<HTMLElement | null>>
}

const layerKey: InjectionKey<Layer> = Symbol('layer')

/** Puts a component above all that is open now, and gives the focus back to where it was when it leaves. */
export function useLayer(options: LayerOptions) {
  const opener = rememberFocus()
  const layer: Layer = { ...options, element: () => options.element.value, opener }
  const zIndex = openLayer(layer)
  provide(layerKey, layer)

  onBeforeUnmount(() => {
    removeLayer(layer)
    if (layer.element()?.contains(document.activeElement)) return returnFocus(opener())
    // On its way from one element to another the focus is nowhere, and a layer that closes just then must not take it.
    setTimeout(() => {
      if (!document.activeElement || document.activeElement === document.body) returnFocus(opener())
    })
  })

  /** For the layer's own edge: what its content did not use closes it. */
  function closeOnOwnEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented || !options.closesOnEscape()) return
    event.preventDefault()
    event.stopPropagation()
    options.close()
  }

  return { zIndex, closeOnOwnEscape }
}

/** Whether the layer around a component is the topmost one; components on the page itself always have the keys. */
export function useHasKeys(): () => boolean {
  const layer = inject(layerKey, null)
  return () => !layer || isTopLayer(layer)
}
