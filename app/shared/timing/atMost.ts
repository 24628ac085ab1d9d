/** Waits for work no longer than this many milliseconds. It goes on afterwards. */
export async function atMost(time: number, work: Promise<unknown>): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const isTooLate = new Promise<void>(resolve => (timer = setTimeout(resolve, time)))
  await Promise.race([work, isTooLate]).finally(() => clearTimeout(timer))
}
