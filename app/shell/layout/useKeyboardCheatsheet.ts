import { onBeforeUnmount, onMounted } from 'vue'
import { useRootStore } from '@/store'
import { usePlatform } from './usePlatform'

const HOLD_TIME = 1500

/** Holding Cmd, or Ctrl, shows what it can be combined with; any key after that ends it. */
export function useKeyboardCheatsheet(): void {
  const root = useRootStore()
  const modifier = usePlatform().isMac ? 'Meta' : 'Control'
  let metaKey = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function show(): void {
    metaKey = true
    root.mutations.openCheatsheet()
  }

  function end(): void {
    clearTimeout(timer)
    if (!metaKey) return
    metaKey = false
    root.mutations.closeCheatsheet()
  }

  function handleKeyDown({ key, repeat }: KeyboardEvent): void {
    if (repeat) return
    end()
    if (key === modifier) timer = setTimeout(show, HOLD_TIME)
  }

  /** Turning the wheel with the key held means zooming, so the sheet does not come. An open sheet is scrolled by it. */
  const handleWheel = (): void => clearTimeout(timer)

  const listeners = { keydown: handleKeyDown, keyup: end, pointerdown: end, wheel: handleWheel, blur: end }
  const kinds = Object.keys(listeners) as (keyof typeof listeners)[]

  onMounted(() => {
    for (const kind of kinds) window.addEventListener(kind, listeners[kind] as EventListener, { capture: true })
  })
  onBeforeUnmount(() => {
    end()
    for (const kind of kinds) window.removeEventListener(kind, listeners[kind] as EventListener, { capture: true })
  })
}
