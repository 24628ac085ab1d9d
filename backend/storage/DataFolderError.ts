/** The data folder cannot be used as it is. The message tells whoever starts the backend what to do. */
export class DataFolderError extends Error {}
