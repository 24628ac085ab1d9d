import type { QuickaddParser, QuickaddQuestion } from './NlpService'

interface LocalAssistant {
  isActive: () => Promise<boolean>
  quickadd: (question: QuickaddQuestion) => Promise<object | null>
}

/** Every key in a task comes here, and every question goes to the host: an assistant that just answered is still there. */
export function localAssistant({ isActive, quickadd }: LocalAssistant): QuickaddParser {
  let hasAnswered = false
  return async question => {
    if (!hasAnswered && !(await isActive())) return null
    hasAnswered = false
    const reply = await quickadd(question)
    hasAnswered = reply !== null
    return reply
  }
}
