import { drawingBytesToShow } from '@/shared/drawings'
import { scopedLogger } from '../../log/scopedLogger'
import type { RequestModifier } from '../DesktopShell'
import type { BrowserPage } from './BrowserPage'

const log = scopedLogger('browser')

interface PausedRequest {
  requestId: string
  request: { url: string; headers: Record<string, string> }
  /** Only there when the answer has come. We ask to see answers for images alone. */
  responseStatusCode?: number
  responseHeaders?: { name: string; value: string }[]
}

/** Lets the host have its say about what a page loads from elsewhere; our own files are not held up. */
export async function interceptRequests(page: BrowserPage, modify: RequestModifier): Promise<void> {
  page.on('Fetch.requestPaused', paused => {
    const pausedRequest = paused as unknown as PausedRequest
    const { requestId, request, responseHeaders } = pausedRequest
    const answered = responseHeaders
      ? passImage(page, pausedRequest)
      : answer(page, requestId, request, modify(request.url))
    answered.catch((error: unknown) => {
      // The page has given the request up meanwhile.
      if (!String(error).includes('Invalid InterceptionId')) log.error('Modify a request', error)
    })
  })
  const images = { resourceType: 'Image', requestStage: 'Response' }
  await page.send('Fetch.enable', {
    patterns: [
      { urlPattern: 'https://*' },
      // The address of Jira's interface is a setting, and may begin with "http:".
      { urlPattern: 'http://*/ex/jira/*' },
      { urlPattern: 'https://*', ...images },
      { urlPattern: 'http://*', ...images },
    ],
  })
}

/**
 * An SVG drawing can be so large that the window stands still while it is drawn. One from the web is checked like those
 * of the vault. Its type tells what it is, since its address can look like anything.
 */
async function passImage(page: BrowserPage, paused: PausedRequest): Promise<void> {
  const { requestId, responseStatusCode, responseHeaders = [] } = paused
  const type = responseHeaders.find(({ name }) => name.toLowerCase() === 'content-type')?.value ?? ''
  if (responseStatusCode === 200 && /svg|xml/i.test(type)) {
    const { body, base64Encoded } = await page.send('Fetch.getResponseBody', { requestId })
    const bytes = Buffer.from(String(body), base64Encoded ? 'base64' : 'utf8')
    const shown = drawingBytesToShow(bytes)
    if (shown !== bytes) {
      const headers = [{ name: 'Content-Type', value: 'image/svg+xml' }]
      const answer = {
        requestId,
        responseCode: 200,
        responseHeaders: headers,
        body: Buffer.from(shown).toString('base64'),
      }
      return void (await page.send('Fetch.fulfillRequest', answer))
    }
  }
  await page.send('Fetch.continueResponse', { requestId })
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
