import type { StorePaths } from '@/bus/adapters/StoreAdapter'
import * as stores from './index'

type AnyStore = Record<string, unknown>

/** Where a getter and an action share a name on the bus, the action has another here. */
const actionNames: Record<string, string> = {
  'misc/isOnline': 'setOnline',
  'misc/isOnBackground': 'setOnBackground',
}

/**
 * The window keeps no records of these tables. It asks for versions when somebody wants to see them, and reads tasks
 * from their pages; the table of tasks is one of older vaults.
 */
const unheardTables = new Set(['version', 'vaultConfig', 'tasks'])

/** Resolves texts such as "document/byId", which arrive over the bus. Our own code calls the stores directly. */
export const storePaths: StorePaths = {
  get(path) {
    const [module, name] = split(path)
    return storeOf(module)[name]
  },

  dispatch(path, payload) {
    const [module, name] = split(path)
    if (unheardTables.has(module) && name.startsWith('indexedDB')) return undefined
    const action = storeOf(module)[actionNames[path] ?? name]
    if (typeof action !== 'function') throw new Error(`There is no action ${path}`)
    return (action as (payload: unknown) => unknown)(payload)
  },
}

/** Paths without a module belong to the root store. */
function split(path: string): [module: string, name: string] {
  const [first = '', second] = path.split('/')
  return second === undefined ? ['root', first] : [first, second]
}

function storeOf(module: string): AnyStore {
  const useStore = Object.values(stores).find(
    exported => typeof exported === 'function' && '$id' in exported && exported.$id === module,
  ) as (() => unknown) | undefined
  if (!useStore) throw new Error(`There is no store ${module}`)
  return useStore() as AnyStore
}
