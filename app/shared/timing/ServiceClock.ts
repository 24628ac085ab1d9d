/** The time as a service tells it. Who asks by a clock of ours that is ahead misses the changes of the last minutes. */
export class ServiceClock {
  private ahead = 0

  /** What an answer says of when it was given, in milliseconds. */
  hear(date: number | undefined): void {
    if (date) this.ahead = date - Date.now()
  }

  now(): number {
    return Date.now() + this.ahead
  }
}
