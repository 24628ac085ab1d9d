/**
 * Fetches for as long as something comes. A large answer may take its time on a slow line; one of which nothing more
 * has come for `patience` milliseconds is given up. Until it begins, it has the time that `request` names.
 */
export async function fetchWhileAlive(
  address: URL,
  { timeout, ...request }: RequestInit & { timeout: number },
  patience: number,
): Promise<Response> {
  const line = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const waitFor = (time: number) => {
    clearTimeout(timer)
    timer = setTimeout(() => line.abort(new DOMException('The line fell silent', 'TimeoutError')), time)
  }

  waitFor(timeout)
  try {
    const response = await fetch(address, { ...request, signal: line.signal })
    waitFor(patience)
    const noticed = new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, out) {
        waitFor(patience)
        out.enqueue(chunk)
      },
      flush: () => clearTimeout(timer),
    })
    if (!response.body) clearTimeout(timer)
    return new Response(response.body?.pipeThrough(noticed), response)
  } catch (error) {
    clearTimeout(timer)
    throw error
  }
}
