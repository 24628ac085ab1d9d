import { expect, test, vi } from 'vitest'
import { isOnNetwork } from './isOnNetwork'

const disk = vi.hoisted(() => ({ type: 0, device: 0 }))
vi.mock('node:fs/promises', () => ({
  statfs: () => Promise.resolve({ type: disk.type }),
  stat: (path: string) => Promise.resolve({ dev: path === '/' ? 0x1000004 : disk.device }),
}))

test.each([
  { name: 'a disk of this computer', type: 0xef53, device: 0xfe00, expected: false },
  { name: 'NFS', type: 0x6969, device: 0x35, expected: true },
  { name: 'what a file manager connects', type: 0x65735546, device: 0x10002c, expected: true },
  { name: 'a USB disk that a program reads', type: 0x65735546, device: 0x811, expected: false },
  { name: 'a USB disk on a Mac', platform: 'darwin', device: 0x1000011, expected: false },
  { name: 'a network drive on a Mac', platform: 'darwin', device: 0x2f000003, expected: true },
  { name: 'a drive on Windows, which tells what others do', platform: 'win32', device: 1, expected: false },
] as const)('$name', async ({ expected, ...place }) => {
  Object.assign(disk, place)
  expect(await isOnNetwork('/vault', 'platform' in place ? place.platform : 'linux')).toBe(expected)
})
