/** The part of lint that needs all files at once: floors, circles, and heavy libraries in the first files. */
import { findProblems } from './imports/findProblems.mjs'
import { readImports } from './imports/readImports.mjs'
import { root } from './setup/root.mjs'

const problems = findProblems(readImports(root))
for (const problem of problems) console.error(problem)
process.exit(problems.length > 0 ? 1 : 0)
