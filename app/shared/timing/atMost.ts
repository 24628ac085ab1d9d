/** Waits for work no longer than this many milliseconds. Undefined when it took longer; it goes on afterwards. */
export async function atMost<Result>(time: number, work: Promise<Result>): Promise<Result | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const isTooLate = new Promise<undefined>(resolve => (timer = setTimeout(() => resolve(undefined), time)))
  return Promise.race([work, isTooLate]).finally(() => clearTimeout(timer))
}
