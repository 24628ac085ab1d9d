import type { QueryOptions } from '@/shared/bus/requests/search'
import { giveWay } from '@/shared/timing'
import type { SearchEngine } from './SearchEngine'

const letters = 'abcdefghijklmnopqrstuvwxyz'
const options: QueryOptions = { activeVault: { id: '' }, limit: 100 }

/** A search takes many times longer while its code is new. Whoever types the first letters would feel it. */
export async function rehearse(engine: SearchEngine): Promise<void> {
  for (const letter of letters) {
    await giveWay()
    engine.search(letter, options)
    await giveWay()
    engine.search(`${letter} 1`, { ...options, fields: ['title', 'content', 'date', 'labels'] })
  }
}
