/** For each account, with the built-in access. */
export const DAILY_QUESTIONS = 25

/** Milliseconds. A model that thinks is waited for as long as its service shows that it is there. */
export const LONGEST_ANSWER = 5 * 60_000

/** How often the model is asked for one question. The last time it may call no more tools. */
export const ROUNDS_OF_A_QUESTION = 6

/** So many records reach the model that are asked for neither by day nor by status, however many match. */
export const PROVIDED_RESULTS = 5
