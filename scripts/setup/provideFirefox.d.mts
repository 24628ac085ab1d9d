/**
 * Declares for TypeScript the search for an installed Firefox's path.
 */
export function findFirefox(): string | null
