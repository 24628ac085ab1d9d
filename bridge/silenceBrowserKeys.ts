import { plainKeyOf } from '@/shared/plainKeyOf'
import type { HostConfig } from './PageFacts'

/** Help, find, reload, caret browsing, tools. */
const functionKeys = ['F1', 'F3', 'F5', 'F7', 'F12']
/** They copy, paste, select, undo, zoom and print. */
const helpful = /^(?:[cpxy]|(?:shift\+)?[vz0+=_-])$/
/** There, Y opens a history. H, M, Q and ` hide, minimise and quit an application. */
const helpfulOnMac = /^(?:[cpxhmq`]|(?:shift\+)?[vz0+=_-])$/

/**
 * The window is drawn by a browser, whose own keys would reload it, search it, or open windows of which nobody knows here.
 * What velnor does not use does nothing.
 */
export function silenceBrowserKeys({ os, env }: Pick<HostConfig, 'os' | 'env'>): void {
  if (env === 'development') return
  window.addEventListener('keydown', event => {
    if (!event.isComposing && isUnwanted(event, os === 'mac')) event.preventDefault()
  })
}

function isUnwanted(event: KeyboardEvent, isMac: boolean): boolean {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = event
  if (functionKeys.includes(key)) return true
  if (key === 'Escape') return shiftKey
  // With Alt many keyboards write characters, even where the browser reports Ctrl and Alt.
  if (altKey) return !isMac && !ctrlKey && /^(?:ArrowLeft|ArrowRight|Home)$/.test(key)
  if (!(isMac ? metaKey && !ctrlKey : ctrlKey)) return false
  // It asks whether all data shall be deleted.
  if (shiftKey && key === (isMac ? 'Backspace' : 'Delete')) return true
  const letter = plainKeyOf(event)
  if (letter.length > 1) return false
  // Elsewhere "select all" marks the whole window, and then nothing in it can be dragged.
  if (letter === 'a') return !isText(event.target)
  return !(isMac ? helpfulOnMac : helpful).test((shiftKey ? 'shift+' : '') + letter)
}

function isText(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false
  return target.isContentEditable || target.matches('textarea, input:not([type="checkbox"])')
}
