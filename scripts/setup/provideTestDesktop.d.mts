/**
 * Declares for TypeScript the check for the desktop tests' programs.
 */
export function hasTestDesktop(): boolean
