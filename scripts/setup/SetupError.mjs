/** Something that the person has to do; the message says it all. */
export class SetupError extends Error {}
