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

/** The same for libraries that want a `fetch` of the usual form. */
export function createHostFetch(comms: Pick<CommsFunctions, 'invoke'>): typeof fetch {
  return async (address, { method, headers, body } = {}) => {
    const url = address instanceof Request ? address.url : String(address)
    const sent = { url, method, headers: Object.fromEntries(new Headers(headers)), body: body as string | undefined }
    const answer = await fetchThroughHost(comms, sent)
    if (answer.status < 0) throw new TypeError(answer.statusText)
    return new Response(answer.body as BodyInit, answer)
  }
}
