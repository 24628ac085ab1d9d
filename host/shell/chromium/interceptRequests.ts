import { scopedLogger } from '../../log/scopedLogger'
import type { RequestModifier } from '../DesktopShell'
import type { BrowserPage } from './BrowserPage'

const log = scopedLogger('browser')

interface PausedRequest {
  requestId: string
  request: { url: string; headers: Record<string, string> }
}

/** Lets the host have its say about what a page loads from elsewhere; our own files are not held up. */
export async function interceptRequests(page: BrowserPage, modify: RequestModifier): Promise<void> {
  page.on('Fetch.requestPaused', paused => {
    const { requestId, request } = paused as unknown as PausedRequest
    answer(page, requestId, request, modify(request.url)).catch((error: unknown) => {
      // The page has given the request up meanwhile.
      if (!String(error).includes('Invalid InterceptionId')) log.error('Modify a request', error)
    })
  })
  await page.send('Fetch.enable', {
    patterns: [
      { urlPattern: 'https://*' },
      // The address of Jira's interface is a setting, and may begin with "http:".
      { urlPattern: 'http://*/ex/jira/*' },
    ],
  })
}

function answer(
  page: BrowserPage,
  requestId: string,
  { headers }: PausedRequest['request'],
  change: ReturnType<RequestModifier>,
): Promise<unknown> {
  if (change === null) return page.send('Fetch.continueRequest', { requestId })
  if (change === 'block') return page.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
  const changed = Object.entries({ ...headers, ...change }).map(([name, value]) => ({ name, value }))
  return page.send('Fetch.continueRequest', { requestId, headers: changed })
}
