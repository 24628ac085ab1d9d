import { createTurns } from '@/shared/timing/createTurns'

/** For questions that can wait. Never two at once: drives that do not answer would take all the threads that read files. */
export const looksInTurn = createTurns()
