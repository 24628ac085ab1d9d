/** With Ctrl they open windows of the browser's own, or take the application for a page to search or to save. */
const browserKeys = ['n', 'shift+n', 't', 'shift+t', 'o', 'shift+o', 'h', 'j', 's', 'u', 'g', 'shift+g', 'shift+delete']
/** The same with Cmd. */
const browserKeysOnMac = ['n', 'shift+n', 't', 'shift+t', 'o', 's', 'y', 'g', 'shift+g', 'shift+j', 'shift+backspace']
/** Its help, its search, and the question whether the arrow keys shall move a caret through every page. */
const functionKeys = ['F1', 'F3', 'F7']

/** What the application has no use for at the moment must not fall to the browser that draws its window. */
export function silenceBrowserKeys(isMac: boolean): void {
  const silenced = new Set(isMac ? browserKeysOnMac : browserKeys)

  window.addEventListener('keydown', event => {
    const hasModifier = (isMac ? event.metaKey : event.ctrlKey) && !event.altKey
    const chord = (event.shiftKey ? 'shift+' : '') + keyOf(event)
    const isSilenced = silenced.has(chord) || (chord === 'a' && !isText(event.target))
    if (functionKeys.includes(event.key) || (hasModifier && isSilenced)) event.preventDefault()
  })
}

/** Elsewhere "select all" marks the whole window, and then nothing in it can be dragged. */
function isText(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement)) return false
  return target.isContentEditable || target.matches('textarea, input:not([type="checkbox"])')
}

/** On a keyboard without Latin letters the browser goes by the place of the key. */
function keyOf({ key, code }: KeyboardEvent): string {
  return (key.length === 1 && !/[a-z]/i.test(key) ? code.replace(/^Key/, '') : key).toLowerCase()
}
