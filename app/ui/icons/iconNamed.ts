import * as icons from './index'
import type { Icon } from './icon'

const byName = icons as unknown as Record<string, Icon | undefined>

/** Records hold the names of their icons; an unknown name yields a plain list. */
export function iconNamed(name: string): Icon {
  const known = Object.hasOwn(byName, name) ? byName[name] : undefined
  return known ?? icons.InterfaceFileDouble
}
