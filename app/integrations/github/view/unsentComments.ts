/** By the id of the issue or pull request. A click beside its dialog is quickly made. */
export const unsentComments = new Map<string, string>()
