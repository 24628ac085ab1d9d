import * as icons from './index'
import type { Icon } from './icon'

/** Records hold the names of their icons; an unknown name yields a plain list. */
export function iconNamed(name: string): Icon {
  const byName = icons as unknown as Record<string, Icon>
  return (Object.hasOwn(byName, name) && byName[name]) || icons.InterfaceFileDouble
}
