/** Questions that come in the same moment are asked as one. The answers have to come in the order of the questions. */
export function askTogether<Question, Answer>(
  askAll: (questions: Question[]) => Promise<Answer[]>,
): (question: Question) => Promise<Answer> {
  let gathered: Question[] = []
  let answers: Promise<Answer[]> | null = null

  function askGathered(): Promise<Answer[]> {
    const questions = gathered
    gathered = []
    answers = null
    return askAll(questions)
  }
  return async question => {
    const place = gathered.push(question) - 1
    answers ??= Promise.resolve().then(askGathered)
    return (await answers)[place]!
  }
}
