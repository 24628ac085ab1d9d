/** For each account, with the built-in access. */
export const DAILY_QUESTIONS = 25

/** How often the model is asked for one question. The last time it may call no more tools. */
export const ROUNDS_OF_A_QUESTION = 6

/** So many records reach the model for one call, however many match. */
export const PROVIDED_RESULTS = 5
