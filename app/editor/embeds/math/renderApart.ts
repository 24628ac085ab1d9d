const LONGEST = 5000
/** The window has yet to lay it out. The longest formula without commands of its own has less. */
const MOST_MARKUP = 2_000_000

/** What a formula defines for itself can multiply without end. In a thread of its own it can be ended. */
export function definesCommands(expression: string): boolean {
  return /\\\w*(?:def|let|command)/.test(expression)
}

/** Null for one that takes too long. */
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
