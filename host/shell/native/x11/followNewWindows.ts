import x11, { type XEvent } from 'x11'
import type { XDisplay } from './XDisplay'

const { PropertyChange, SubstructureNotify } = x11.eventMask

/**
 * Looks at each window that a program opens, and again at each of its properties until it is shown: a window gets them
 * one by one. `display` has to be a connection for this alone. The answered function ends it.
 */
export function followNewWindows({ client, root }: XDisplay, look: (window: number) => Promise<void>): () => void {
  const listen = ({ name, wid, overrideRedirect }: Omit<XEvent, 'rawData'>) => {
    const isNew = name === 'CreateNotify' && !overrideRedirect
    if (isNew) client.ChangeWindowAttributes(wid, { eventMask: PropertyChange })
    if (name === 'MapNotify') client.ChangeWindowAttributes(wid, { eventMask: 0 })
    // A window can have gone again.
    if (isNew || name === 'PropertyNotify' || name === 'MapNotify') look(wid).catch(() => {})
  }
  client.on('event', listen)
  client.ChangeWindowAttributes(root, { eventMask: SubstructureNotify })
  // On a busy machine the program can be faster.
  client.QueryTree(root, (_error, tree) => {
    for (const wid of tree?.children ?? []) listen({ name: 'CreateNotify', wid })
  })
  return () => void client.off('event', listen)
}

/** Looks at the new windows of one process alone. Answers those found so far, and a function that ends it. */
export function followWindowsOf(
  display: XDisplay,
  process: number,
  look: (window: number) => void,
): { windows: ReadonlySet<number>; stop: () => void } {
  const windows = new Set<number>()
  const stop = followNewWindows(display, async window => {
    if (windows.has(window) || (await display.number(window, '_NET_WM_PID')) !== process) return
    windows.add(window)
    look(window)
  })
  return { windows, stop }
}
