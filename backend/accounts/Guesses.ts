import { networkOf } from '../http/networkOf'
import { ShortMemory } from '../http/ShortMemory'
import { AttemptLimit, tooMany } from './AttemptLimit'

const month = 30 * 24 * 3_600_000

/**
 * Stops the guessing of passwords without keeping the owner out: a caller is refused for their own failures, and for
 * those of all others only where nobody has ever signed in to the account from.
 */
export class Guesses {
  private readonly ofCaller = new AttemptLimit(10)
  private readonly ofAll = new AttemptLimit(100)
  private readonly ownersPlaces = new ShortMemory<true>(month)

  requireFew(email: string, ip: string): void {
    const caller = callerOf(email, ip)
    if (this.ofCaller.isReached(caller)) throw tooMany()
    if (this.ofAll.isReached(email) && !this.isOwnersPlace(email, ip)) throw tooMany()
  }

  isOwnersPlace(email: string, ip: string): boolean {
    return this.ownersPlaces.get(callerOf(email, ip)) === true
  }

  addWrong(email: string, ip: string): void {
    this.ofCaller.add(callerOf(email, ip))
    this.ofAll.add(email)
  }

  /** To be called when somebody signs in, goes on with a session or opens a mailed link: this is the owner's place. */
  trust(email: string, ip: string): void {
    const caller = callerOf(email, ip)
    this.ofCaller.forgive(caller)
    this.ownersPlaces.set(caller, true)
  }
}

export const callerOf = (email: string, ip: string): string => `${email} ${networkOf(ip)}`
