import { expect, test } from 'vitest'
import { settleAddress } from './publication'
import type { Document } from './records'

const page = { sharingUuid: 'own' }

test.each<{ name: string; stored: Partial<Document>; change: Partial<Document>; address: string | null }>([
  { name: 'is archived', stored: page, change: { archived: true }, address: null },
  {
    name: 'is restored, archived here and published elsewhere',
    stored: { ...page, archived: true },
    change: { archived: false },
    address: null,
  },
  { name: 'is published while it is in the archive', stored: { archived: true }, change: page, address: null },
  { name: 'becomes a template', stored: page, change: { template: true }, address: null },
  { name: 'is moved', stored: page, change: { projectId: 'elsewhere' }, address: 'own' },
])('a page that $name', ({ stored, change, address }) => {
  expect({ ...stored, ...settleAddress(change, stored) }.sharingUuid).toBe(address)
})
