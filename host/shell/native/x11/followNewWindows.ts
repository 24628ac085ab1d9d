import x11, { type XEvent } from 'x11'
import type { XDisplay } from './XDisplay'

const { PropertyChange, SubstructureNotify } = x11.eventMask

/**
 * Looks at each window that a program opens, and again at each of its properties until it is shown: a window gets them
 * one by one. `display` has to be a connection for this alone. The answered function ends it.
 */
export function followNewWindows({ client, root }: XDisplay, look: (window: number) => Promise<void>): () => void {
  const listen = ({ name, wid, overrideRedirect }: XEvent) => {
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
