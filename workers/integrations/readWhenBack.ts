const PAUSES = [1000, 3000, 8000]

/**
 * Reads again for as long as no answer comes, since a line that has broken is often back a moment later. Any other
 * failure counts as an answer.
 */
export async function readWhenBack<Result>(
  read: () => Promise<Result>,
  isSilence: (error: unknown) => boolean,
): Promise<Result> {
  for (const pause of PAUSES) {
    try {
      return await read()
    } catch (error) {
      if (!isSilence(error)) throw error
    }
    await new Promise(resolve => setTimeout(resolve, pause))
  }
  return read()
}
