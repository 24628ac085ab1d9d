import { toDownloadAddress } from '@/shared/integrations'
import type { OutsideFailure } from '@/shared/outside'
import { fetchThroughHost } from '@/shared/outside/fetchThroughHost'
import type { IntegrationContext } from '../IntegrationContext'
import { SourceFailure } from '../Runner'

const limits = { maxBytes: 32 * 2 ** 20, timeout: 60_000 }

const failureTexts: Record<OutsideFailure, string> = {
  address: 'This is not the address of a calendar.',
  unreachable: 'The calendar could not be reached.',
  certificate: "The certificate of the calendar's server is not trusted.",
  timeout: 'The calendar took too long to answer.',
  'too large': 'The calendar is larger than 32 MB.',
}

/** Downloads a calendar through the host or the backend, since the large providers refuse requests of web pages. */
export async function downloadFeed(context: IntegrationContext, address: string): Promise<Uint8Array> {
  const url = toDownloadAddress(address)
  const { status, body, failure } =
    context.$config.platform === 'desktop'
      ? await fetchThroughHost(context, { url, ...limits })
      : await fetchThroughBackend(context, url)
  if (failure) throw new SourceFailure(failureTexts[failure])
  if (status < 200 || status > 299) throw new SourceFailure(`${statusText(status)} (error ${status}).`)
  return body
}

async function fetchThroughBackend(context: IntegrationContext, url: string) {
  const { status, data } = await context.invoke('cloudService', 'cloud fetch feed', { url }, [], limits.timeout)
  const failure: OutsideFailure | undefined = status === -1 ? 'unreachable' : undefined
  return { status, failure, body: data instanceof Uint8Array ? data : new Uint8Array() }
}

function statusText(status: number): string {
  if (status === 401 || status === 403) return 'The calendar is not shared at this address'
  return status === 404 || status === 410 ? 'There is no calendar at this address' : 'The calendar is not available'
}
