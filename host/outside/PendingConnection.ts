/** Whoever signs in with an outside service needs a while, but not a day. */
const longestWait = 60 * 60 * 1000

/**
 * Whether the person is connecting an outside service just now. Any web site can open a link that claims to finish such
 * a connection, so it counts only after one was started here.
 */
export class PendingConnection {
  private startedAt = -Infinity

  /** `services`: the origins of this deployment's services. */
  constructor(private readonly services: string[]) {}

  /** Has to be called with each address that the application opens. */
  onAddress(address: string): void {
    const { origin, pathname } = new URL(address)
    if (this.services.includes(origin) && pathname.endsWith('/authorize')) this.startedAt = Date.now()
  }

  /** True only once for each connection that was started here. */
  finish(): boolean {
    const isPending = Date.now() - this.startedAt < longestWait
    this.startedAt = -Infinity
    return isPending
  }
}
