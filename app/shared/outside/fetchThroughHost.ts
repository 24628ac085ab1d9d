import type { CommsFunctions } from '../bus'
import { failedAnswer, outsideLimits, type OutsideAnswer, type OutsideRequest } from './OutsideRequest'

/** For the way from the host back to the worker. */
const RETURN_TIME = 20_000

/** How a worker on the desktop asks an outside service. */
export async function fetchThroughHost(
  comms: Pick<CommsFunctions, 'invoke'>,
  request: OutsideRequest,
): Promise<OutsideAnswer> {
  const timeout = (request.timeout ?? outsideLimits.timeout) + RETURN_TIME
  try {
    return (await comms.invoke('deviceService', 'network:fetch', request, [], timeout)) ?? failedAnswer('unreachable')
  } catch {
    return failedAnswer('timeout')
  }
}
