/** Work under one key is done one after another. */
export class Turns {
  private readonly last = new Map<string, Promise<unknown>>()

  has(key: string): boolean {
    return this.last.has(key)
  }

  run<Result>(key: string, work: (isLast: () => boolean) => Promise<Result>): Promise<Result> {
    const isLast = () => this.last.get(key) === ended
    // Even the first work starts only after this method has returned, so isLast finds ended set.
    const result = (this.last.get(key) ?? Promise.resolve()).then(() => work(isLast))
    const forget = () => void (isLast() && this.last.delete(key))
    // Fulfils even when work fails, so the next in line still starts.
    const ended: Promise<unknown> = result.then(forget, forget)
    this.last.set(key, ended)
    return result
  }
}
