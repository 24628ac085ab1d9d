import type { HostConnection } from './HostConnection'

/** The window shows the application and nothing else: whatever leads outside is for the system's browser. */
export function keepWindow(host: HostConnection): void {
  /** Our own addresses lead nowhere out there: a link to a file beside a page becomes one. */
  const openOutside = (address: string | URL) => {
    const { href, origin } = new URL(address, location.href)
    if (origin !== location.origin) host.report('open', href)
  }

  navigation.addEventListener('navigate', event => {
    if (new URL(event.destination.url).origin === location.origin) return
    event.preventDefault()
    openOutside(event.destination.url)
  })

  window.open = address => {
    if (address) openOutside(address)
    return null
  }

  window.addEventListener('click', openLinkOutside)
  window.addEventListener('auxclick', openLinkOutside)

  /** Links that ask for a window of their own. */
  function openLinkOutside(event: MouseEvent): void {
    const link = event.composedPath().find(element => element instanceof HTMLAnchorElement)
    if (!link?.href || event.defaultPrevented || event.button > 1) return
    const newWindow = link.target === '_blank' || event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    if (!newWindow) return
    event.preventDefault()
    openOutside(link.href)
  }

  window.addEventListener('dragover', refuseDrop)
  window.addEventListener('drop', refuseDrop)

  window.addEventListener('contextmenu', event => {
    if (!isEditable(event.composedPath()[0])) event.preventDefault()
  })
}

/** The browser would open files and links in a window of its own. Text may be dropped where it can be written. */
function refuseDrop(event: DragEvent): void {
  const { dataTransfer } = event
  if (event.defaultPrevented || !dataTransfer) return
  if (isEditable(event.composedPath()[0]) && !dataTransfer.types.includes('Files')) return
  event.preventDefault()
  dataTransfer.dropEffect = 'none'
}

/** Only there the browser's own menu has something to offer. */
function isEditable(target: EventTarget | undefined): boolean {
  if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) return !target.readOnly
  return target instanceof HTMLElement && target.isContentEditable
}
