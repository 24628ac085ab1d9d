import { expect, test } from 'vitest'
import { readHeaderLabels, renameHeaderLabel } from './headerLabels'

test.each([
  {
    name: 'in brackets',
    header: 'tags: [a, "my tag", \'#c/d\'] # mine\n',
    labels: ['#a', '#my-tag', '#c/d'],
    renamed: 'tags: [a, "new", \'#c/d\'] # mine\n',
    removed: "tags: [a, '#c/d'] # mine\n",
  },
  {
    name: 'in lines',
    header: 'x: 1\ntags:\n  - a\n  - my tag # why\n  - b\ny: 2\n',
    labels: ['#a', '#my-tag', '#b'],
    renamed: 'x: 1\ntags:\n  - a\n  - new # why\n  - b\ny: 2\n',
    removed: 'x: 1\ntags:\n  - a\n  - b\ny: 2\n',
  },
  {
    name: 'as one text',
    header: 'tags: my tag\nx: 1\n',
    labels: ['#my-tag'],
    renamed: 'tags: new\nx: 1\n',
    removed: 'x: 1\n',
  },
  {
    name: 'under "labels"',
    header: 'tags: []\nlabels: my-tag, b\n',
    labels: ['#my-tag', '#b'],
    renamed: 'tags: []\nlabels: new, b\n',
    removed: 'tags: []\nlabels: b\n',
  },
  {
    name: 'nowhere',
    header: 'tags:\ntitle: my tag\n',
    labels: [],
    renamed: 'tags:\ntitle: my tag\n',
    removed: 'tags:\ntitle: my tag\n',
  },
])('labels that stand $name', ({ header, labels, renamed, removed }) => {
  expect(readHeaderLabels(header)).toEqual(labels)
  expect(renameHeaderLabel(header, '#my-tag', '#new')).toBe(renamed)
  expect(renameHeaderLabel(header, '#my-tag', null)).toBe(removed)
})

test('the header of an older record', () => {
  expect(readHeaderLabels({ tags: ['a', 'b c'], x: 1 })).toEqual(['#a', '#b-c'])
})
