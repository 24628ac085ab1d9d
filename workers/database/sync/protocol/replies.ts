import type { CloudResponse } from '@/shared/bus/requests/cloud'
import { mustBeSealed } from '@/shared/cloud/contract'

const SHOULD_DISCONNECT = 'should_disconnect'

/** Thrown when the backend cannot be reached. The next connection begins when the network check finds it again. */
export class ShouldDisconnectError extends Error {
  static readonly type = SHOULD_DISCONNECT
  override readonly name = SHOULD_DISCONNECT

  constructor(cause?: unknown) {
    super('Error: recieved network error, should disconnect', { cause })
  }
}

export const StatusGroups = {
  RETRY: [408, 429],
  DISCONNECT: [502, 503, 504, -1],
  NOT_ALLOWED: [401, 403, mustBeSealed],
}
export const SIGNED_OUT = 401
export const NOT_FOUND = 404
export const CONFLICT = 409

export function isSuccess({ status }: Pick<CloudResponse, 'status'>): boolean {
  return status >= 200 && status < 300
}

/** A proxy on the way refuses too. That says nothing about the account, nor that a record can never be sent. */
export function isFromBackend({ date }: Pick<CloudResponse, 'date'>): boolean {
  return date !== undefined
}

/** The reply, also that of a refusal. Throws when the backend cannot be reached, or no longer accepts the sign-in. */
export async function reach<Data>(request: Promise<Partial<CloudResponse<Data>>>): Promise<CloudResponse<Data>> {
  const reply = await request.catch((cause: unknown) => {
    throw new ShouldDisconnectError(cause)
  })
  const { status = -1, data = null } = reply ?? {}
  if (StatusGroups.DISCONNECT.includes(status)) throw new ShouldDisconnectError()
  const isVerdict = status !== 403 || isFromBackend(reply)
  if (StatusGroups.NOT_ALLOWED.includes(status) && isVerdict)
    throw new Error(`The cloud refused the account with ${status}`)
  return { ...reply, status, data }
}

/** Like `reach`, but throws for every reply that is no success. */
export async function demand<Data>(request: Promise<Partial<CloudResponse<Data>>>): Promise<CloudResponse<Data>> {
  const reply = await reach(request)
  if (!isSuccess(reply)) throw new Error(`The cloud answered ${reply.status}`)
  return reply
}

/** Before a request is sent again, by the number of the attempt. */
export function computeBackoff(attempt: number): number {
  return Math.min(1000 * 2 ** (attempt - 1), 60_000) + Math.random() * 250
}

/** Before a connection starts over, by the number of failures in a row. */
export function incrementalRetry(failures: number): number {
  return Math.min(5000 * failures, 300_000)
}
