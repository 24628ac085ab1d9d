import { createTurns } from '@/shared/timing'

const LONGEST = 5000
/** In characters of HTML. More would take the window too long to draw; ordinary formulas stay below it. */
const MOST_MARKUP = 2_000_000

const inTurns = createTurns()
let thread: Worker | null = null
let waiting = 0

/**
 * Whether a formula defines commands of its own. These can call each other without end, so such a formula is rendered
 * in a separate thread that can be stopped.
 */
export function definesCommands(expression: string): boolean {
  return /\\(?:[egx]?def|(?:future)?let|(?:(?:re)?new|provide)command)(?![a-zA-Z@])/.test(expression)
}

/**
 * Null if it takes too long. A page can hold hundreds of such formulas, so they take turns in one thread, which is stopped
 * after the last of them.
 */
export async function renderApart(
  expression: string,
  isDisplayed: boolean,
  signal: AbortSignal,
): Promise<string | null> {
  waiting++
  const markup = await inTurns(async () => (signal.aborted ? null : render(expression, isDisplayed, signal)))
  if (--waiting === 0) endThread()
  return markup
}

function render(expression: string, isDisplayed: boolean, signal: AbortSignal): Promise<string | null> {
  const own = (thread ??= new Worker(new URL('../../../../workers/formula/worker.ts', import.meta.url), {
    type: 'module',
    name: 'formula',
  }))
  let timer: ReturnType<typeof setTimeout>
  let giveUp: () => void
  return new Promise<string | null>(resolve => {
    giveUp = () => {
      endThread()
      resolve(null)
    }
    timer = setTimeout(giveUp, LONGEST)
    signal.addEventListener('abort', giveUp)
    own.onerror = giveUp
    own.onmessage = ({ data }: MessageEvent<string>) => resolve(data.length > MOST_MARKUP ? null : data)
    own.postMessage([expression, isDisplayed])
  }).finally(() => {
    clearTimeout(timer)
    signal.removeEventListener('abort', giveUp)
  })
}

function endThread(): void {
  thread?.terminate()
  thread = null
}
