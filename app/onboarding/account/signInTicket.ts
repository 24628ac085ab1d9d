/** In the tab's storage: on the web the page is left for the provider's. */
const key = 'sign-in-ticket'

/** Anybody can send a link with tokens of their own, so they count only with the ticket of a sign-in begun here. */
export function issueTicket(): string {
  const ticket = crypto.randomUUID()
  sessionStorage.setItem(key, ticket)
  return ticket
}

/** True once for each ticket. */
export function redeemTicket(ticket: unknown): boolean {
  if (!ticket || sessionStorage.getItem(key) !== ticket) return false
  sessionStorage.removeItem(key)
  return true
}
