import type { Adapter } from '../ServiceRegistry'

/** Getters and actions of the stores by path, such as "vault/setSyncStatus". */
export interface StorePaths {
  get(path: string): unknown
  dispatch(path: string, payload: unknown): unknown
}

export class StoreAdapter implements Adapter {
  constructor(private readonly store: StorePaths) {}

  execute(operation: string, payload?: unknown): unknown {
    const [prefix, path = ''] = operation.split(':')
    if (prefix === 'dispatch') return this.store.dispatch(path, payload)
    if (prefix !== 'getters') return null

    const value = this.store.get(path)
    return payload && typeof value === 'function' ? (value as (argument: unknown) => unknown)(payload) : value
  }
}
