import type { StorePaths } from '@/bus/adapters/StoreAdapter'

/** Resolves texts such as "document/byId", which arrive over the bus. Our own code calls the stores directly. */
export const storePaths: StorePaths = {
  get(path) {
    throw new Error(`There is no getter ${path}`)
  },
  dispatch(path) {
    throw new Error(`There is no action ${path}`)
  },
}
