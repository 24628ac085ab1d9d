/** The desktop has no dialog in which a file or folder could be chosen. */
export class NoPickerError extends Error {}
