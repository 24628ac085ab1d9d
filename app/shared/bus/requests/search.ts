/** The search service starts with the bus alone; its operations join this table with what they do. */
export type SearchRequests = Record<never, never>
