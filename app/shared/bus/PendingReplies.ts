/** Requests that were sent and wait for their answers, each for its own time. */
export class PendingReplies {
  private readonly callbacks = new Map<string, (reply: unknown) => void>()

  /** Sends a request under a new message id. Fails with the reason when the time is over or nothing could be sent. */
  wait(timeout: number, timeoutText: string, send: (messageId: string) => void): Promise<unknown> {
    const messageId = crypto.randomUUID()
    return new Promise((resolve, reject) => {
      const forget = () => {
        clearTimeout(timer)
        this.callbacks.delete(messageId)
      }
      const timer = setTimeout(() => {
        forget()
        reject(new Error(timeoutText))
      }, timeout)

      this.callbacks.set(messageId, reply => {
        forget()
        resolve(reply)
      })
      try {
        send(messageId)
      } catch (error) {
        forget()
        reject(new Error('The request could not be sent', { cause: error }))
      }
    })
  }

  /** An answer that nobody waits for any more is dropped. */
  settle(messageId: string | undefined, reply: unknown): void {
    if (messageId) this.callbacks.get(messageId)?.(reply)
  }
}
