/**
 * Comments that were typed and not sent, by the id of their issue or pull request. A click beside the dialog, which
 * closes it, is quickly made.
 */
export const unsentComments = new Map<string, string>()
