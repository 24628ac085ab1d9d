import type { RuntimeConfig } from '../config'

/** Below the backend's address it stands in for the chat service, with the user's token for a key. */
export const BUILT_IN_CHAT_PATH = '/api/v1/assistant'

/** Any server that speaks the same protocol can be named. */
export function chatServiceOf(
  environment: Record<string, string | undefined>,
): NonNullable<RuntimeConfig['chatService']> {
  return {
    url: (environment['VELNOR_CHAT_URL'] || 'https://api.openai.com/v1').replace(/(?<!\/)\/+$/, ''),
    model: environment['VELNOR_CHAT_MODEL'] || 'gpt-4o-mini',
  }
}
