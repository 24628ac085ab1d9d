/**
 * Declares for TypeScript the import check, which returns one sentence per problem.
 */
export function findProblems(imports: ReadonlyMap<string, readonly { kind?: string; target?: string }[]>): string[]
