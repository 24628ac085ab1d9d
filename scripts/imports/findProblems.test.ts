/*
 * Tries findProblems on small import maps, without reading any files. Each case writes its imports
 * as lines of file, kind and target, which the test body turns into the map that findProblems
 * takes. A case names either a piece of the expected sentence or null where the imports are
 * allowed.
 */
import { expect, test } from 'vitest'
import { findProblems } from './findProblems.mjs'

test.each([
  { name: 'a way down', imports: ['app/pages/a.ts value app/ui/b.ts'], problem: null },
  { name: 'a way up, also later', imports: ['app/ui/a.ts later app/store/b.ts'], problem: 'floor above' },
  {
    name: 'neighbours in both directions',
    imports: ['app/pages/a.ts value app/search/b.ts', 'app/search/c.ts type app/pages/d.ts'],
    problem: 'Neighbours',
  },
  {
    name: 'a way up in the database',
    imports: ['workers/database/base/a.ts type workers/database/folder/b.ts'],
    problem: 'floor above',
  },
  {
    name: 'a way from one part to the ground of another',
    imports: ['workers/database/base/a.ts value app/shared/b.ts'],
    problem: null,
  },
  { name: 'a circle', imports: ['app/ui/a.ts value app/ui/b.ts', 'app/ui/b.ts value app/ui/a.ts'], problem: 'circle' },
  {
    name: 'a circle of types',
    imports: ['app/ui/a.ts value app/ui/b.ts', 'app/ui/b.ts type app/ui/a.ts'],
    problem: null,
  },
  {
    name: 'a heavy library on the way of the start',
    imports: ['app/startWindow.ts value app/ui/a.ts', 'app/ui/a.ts value @codemirror/view'],
    problem: 'heavy',
  },
  {
    name: 'one behind a later import',
    imports: ['app/startWindow.ts later app/ui/a.ts', 'app/ui/a.ts value katex'],
    problem: null,
  },
])('$name', ({ imports, problem }) => {
  // Each line becomes an entry of its own, so a case can name an importing file only once: a
  // second line would replace the first.
  const entries = imports
    .map(line => line.split(' '))
    .map(([file, kind, target]) => [file!, [{ kind, target }]] as const)
  // The whole list is compared, so a second, unexpected problem fails the case too.
  expect(findProblems(new Map(entries))).toEqual(problem ? [expect.stringContaining(problem)] : [])
})
