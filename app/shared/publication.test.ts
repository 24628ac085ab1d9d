import { expect, test } from 'vitest'
import { settleSharing } from './publication'
import type { Sharing } from './records'

const own = { sharingUuid: 'own' }
const alone: Sharing = 'alone'

test.each([
  { name: 'comes into a public folder', page: {}, address: 'f', wasPublic: false, change: { sharing: 'withFolder' } },
  { name: 'keeps its address there', page: own, address: 'f', wasPublic: false, change: { sharing: alone } },
  { name: 'moves from one to another', page: own, address: 'f', wasPublic: true, change: null },
  { name: 'was withdrawn', page: { sharing: 'withdrawn' as const }, address: 'f', wasPublic: true, change: null },
  { name: 'leaves after it', page: { sharing: 'withdrawn' as const }, address: null, wasPublic: true, change: null },
  { name: 'leaves', page: own, address: null, wasPublic: true, change: { sharingUuid: null, sharing: null } },
  {
    name: 'was public before',
    page: { ...own, sharing: alone },
    address: null,
    wasPublic: true,
    change: { sharing: null },
  },
  { name: 'is public by itself', page: own, address: null, wasPublic: false, change: null },
  { name: 'is archived', page: { archived: true }, address: 'f', wasPublic: false, change: null },
  { name: 'is a template', page: { template: true }, address: 'f', wasPublic: false, change: null },
  {
    name: 'was published as a template',
    page: { ...own, template: true },
    address: 'f',
    wasPublic: true,
    change: { sharingUuid: null, sharing: null },
  },
])('a page that $name', ({ page, address, wasPublic, change }) => {
  const settled = settleSharing({ id: 'p', ...page }, { address, wasPublic })
  expect(settled).toEqual(
    change && { id: 'p', ...change, ...(change.sharing === 'withFolder' && { sharingUuid: settled?.sharingUuid }) },
  )
  if (change?.sharing === 'withFolder') expect(settled?.sharingUuid).toMatch(/^[\w-]{36}$/)
})
