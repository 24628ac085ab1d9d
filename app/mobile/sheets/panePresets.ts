import type { CupertinoSettings } from 'cupertino-pane'
import type { PaneRequest } from '@/ui/pane/PaneService'

const base: CupertinoSettings = {
  backdrop: true,
  backdropOpacity: 0.4,
  bottomClose: true,
  cssClass: 'mobile-workspace-selector-pane',
  animationType: 'cubic-bezier(.65,0,.35,1)',
  animationDuration: 200,
  // A sheet with a field is so high that the field stays above the keyboard anyway.
  handleKeyboard: false,
}

export function panePresets(type: PaneRequest['type']): CupertinoSettings {
  if (type === 'picker') return { ...base, buttonDestroy: false }
  if (type === 'dropdown') return { ...base, buttonDestroy: true, showDraggable: false, fitHeight: true }
  const unmoving = { bottomClose: false, fastSwipeClose: false }
  return { ...base, ...unmoving, buttonDestroy: false, showDraggable: false, ...tallSheet(0) }
}

/** A sheet that reaches up to the notch, less the gap. */
export function tallSheet(gap = 50): CupertinoSettings {
  const top = { enabled: true, height: heightBelowNotch() - gap }
  return { initialBreak: 'top', breaks: { top, middle: { enabled: false, height: 430 }, bottom: { enabled: false } } }
}

function heightBelowNotch(): number {
  return (
    window.innerHeight - (parseFloat(getComputedStyle(document.documentElement).getPropertyValue('--inset-top')) || 0)
  )
}
