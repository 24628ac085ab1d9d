const PAUSES = [1000, 3000, 8000]

/**
 * After an answer was lost the line is often back a moment later. So this reads again for as long as nothing comes. Any
 * other failure is an answer.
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
