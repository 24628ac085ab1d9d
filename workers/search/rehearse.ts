import type { QueryOptions } from '@/shared/bus/requests/search'
import { giveWay } from '@/shared/timing'
import type { SearchEngine } from './SearchEngine'

const letters = 'abcdefghijklmnopqrstuvwxyz'
const options: QueryOptions = { activeVault: { id: '' }, limit: 100 }

/**
 * The first searches take many times longer, until the browser has optimised their code. They are done here, so that
 * the person does not have to wait at the first letters.
 */
export async function rehearse(engine: SearchEngine): Promise<void> {
  for (const letter of letters) {
    await giveWay()
    engine.search(letter, options)
    await giveWay()
    engine.search(`${letter} 1`, { ...options, fields: ['title', 'content', 'date', 'labels'] })
  }
}
