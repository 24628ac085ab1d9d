/** Whoever asks for work that is under way waits for that, and starts none of their own. */
export class SharedWork<Result> {
  private readonly running = new Map<string, Promise<Result>>()

  run(key: string, work: () => Promise<Result>): Promise<Result> {
    const result = this.running.get(key) ?? work().finally(() => this.running.delete(key))
    this.running.set(key, result)
    return result
  }
}
