const LONGEST = 5000
/** In characters of HTML. More would take the window too long to draw; ordinary formulas stay below it. */
const MOST_MARKUP = 2_000_000

/**
 * Whether a formula defines commands of its own. These can call each other without end, so such a formula is rendered
 * in a separate thread that can be stopped.
 */
export function definesCommands(expression: string): boolean {
  return /\\\w*(?:def|let|command)/.test(expression)
}

/** Null if it takes too long. */
export function renderApart(expression: string, isDisplayed: boolean, signal: AbortSignal): Promise<string | null> {
  const thread = new Worker(new URL('../../../../workers/formula/worker.ts', import.meta.url), {
    type: 'module',
    name: 'formula',
  })
  let timer: ReturnType<typeof setTimeout>
  return new Promise<string | null>(resolve => {
    const giveUp = () => resolve(null)
    timer = setTimeout(giveUp, LONGEST)
    signal.addEventListener('abort', giveUp)
    thread.onerror = giveUp
    thread.onmessage = ({ data }: MessageEvent<string>) => resolve(data.length > MOST_MARKUP ? null : data)
    thread.postMessage([expression, isDisplayed])
  }).finally(() => {
    clearTimeout(timer)
    thread.terminate()
  })
}
