import { lockedKeyRing } from '../integrations/sealedSecret'

/** What the user is told when the assistant has no answer. The service's own words may hold the key. */
export const failureTexts = {
  off: 'The assistant is not switched on. You can do that in the settings.',
  wrongKey: 'Your API key was not accepted. Check it in the settings of the assistant.',
  locked: `${lockedKeyRing} Your API key lies in it.`,
  signedOut: 'Please log in to use the assistant.',
  dailyLimit: 'You have used the assistant as often as is possible in a day. With your own API key there is no limit.',
  notOffered: 'This server offers no assistant of its own. Add your API key in the settings.',
  busy: 'The chat service takes no more requests for now, or your key has run out of credit.',
  unreachable: 'The assistant could not be reached. Check your connection.',
  stalled: 'The assistant has stopped answering. Please try again.',
  cut: 'The answer became too long and is not complete. Please ask for less at once.',
  other: 'The assistant could not answer. Please try again.',
}
