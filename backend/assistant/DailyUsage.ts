import { ROUNDS_OF_A_QUESTION } from '@/shared/assistant/limits'
import { Refusal } from '../http/Refusal'
import type { Storage } from '../storage/Storage'

interface Usage {
  questions: number
  requests: number
}

/** How often each account has asked the assistant on this day, by UTC. */
export class DailyUsage {
  constructor(
    private readonly storage: Storage,
    private readonly limit: number,
  ) {}

  /**
   * Counts a request or refuses it. One that only hands in the result of a tool belongs to the question before it.
   * There is a limit for those too, since anybody can make one up. The answered function takes the count back.
   */
  take(userId: string, isQuestion: boolean): () => void {
    const day = new Date().toISOString().slice(0, 10)
    const asked = isQuestion ? 1 : 0
    const { questions = 0, requests = 0 } =
      this.storage.one<Usage>(
        'SELECT questions, requests FROM assistantUsage WHERE userId = ? AND day = ?',
        userId,
        day,
      ) ?? {}
    if (questions + asked > this.limit || requests >= this.limit * ROUNDS_OF_A_QUESTION)
      throw new Refusal(429, 'daily limit')

    this.storage.run('REPLACE INTO assistantUsage VALUES (?, ?, ?, ?)', userId, day, questions + asked, requests + 1)
    return () => {
      const sql =
        'UPDATE assistantUsage SET questions = questions - ?, requests = requests - 1 WHERE userId = ? AND day = ?'
      this.storage.run(sql, asked, userId, day)
    }
  }
}
