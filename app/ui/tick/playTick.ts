import { TICKED_FRAME, tickAnimations } from './tickAnimation'
import './tick.css'

const playing = new WeakMap<Element, () => void>()

/**
 * Ticks a `.tick-box`, or takes its tick back. A page can hold hundreds of boxes, so a player is there only while it
 * plays; the first and the last picture are drawn by the style sheet.
 */
export async function playTick(box: HTMLElement, isTicked: boolean): Promise<void> {
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const { default: player } = await import('lottie-web/build/player/lottie_light')
  playing.get(box)?.()
  if (!box.isConnected) return

  const theme = getComputedStyle(box).colorScheme === 'light' ? 'light' : 'dark'
  const container = box.appendChild(document.createElement('span'))
  const animationData = tickAnimations[`check-${theme}-16px-reverse`]()
  const animation = player.loadAnimation({ container, animationData, renderer: 'svg', loop: false, autoplay: false })
  const end = () => {
    playing.delete(box)
    animation.destroy()
    container.remove()
  }
  playing.set(box, end)
  animation.addEventListener('complete', () => queueMicrotask(end))
  animation.playSegments(isTicked ? [0, TICKED_FRAME] : [TICKED_FRAME, 0], true)
}
