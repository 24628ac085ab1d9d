/** No further run is begun after this, so that the whole bench fits into ten minutes. */
const PATIENCE = 20_000

/** The results of so many runs, or of fewer where they take long. */
export async function repeat<Result>(times: number, run: () => Promise<Result>): Promise<Result[]> {
  const end = Date.now() + PATIENCE
  const results: Result[] = []
  while (results.length < times && Date.now() < end) results.push(await run())
  return results
}
