import { expect, test } from 'vitest'
import { inFolderOrder } from './inFolderOrder'

test.each([
  { name: 'a folder before the one in it', moves: ['B/x > B/y', 'A > B'] },
  { name: 'what moves out before its folder goes', moves: ['A > ', 'A/x > x'] },
  { name: 'a folder that moves into another one after that one', moves: ['x > B/x', 'A > B'] },
  { name: 'a folder into one that lay in it', moves: ['B/A/D/x > B', 'B/A/C > B/A/D', 'A > B/A'] },
  { name: 'three levels', moves: ['B/D/x > B/D/z', 'B/C > B/D', 'A > B'] },
])('moves $name', ({ moves }) => {
  const jobs = moves.map(move => move.split(' > ') as [string, string])
  const moveOf = ([from, to]: [string, string]) => ({ from, to: to || null })
  let directories = ['A', 'A/C', 'A/C/x', 'A/x', 'x']
  for (const [from, to] of inFolderOrder(jobs, moveOf, '/')) {
    expect(directories).toContain(from)
    const moved = directories.filter(path => `${path}/`.startsWith(`${from}/`))
    directories = directories.filter(path => !moved.includes(path))
    if (to) directories.push(...moved.map(path => to + path.slice(from.length)))
  }
})
