import { expect, test } from 'vitest'
import { findBrowser, snap } from './findBrowser'

const chrome = 'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe'
const edge = 'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe'
const windows = { PROGRAMFILES: 'C:\\Program Files', 'PROGRAMFILES(X86)': 'C:\\Program Files (x86)' }
const mac = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome'

interface Machine {
  name: string
  there: string[]
  found: string | null
  system?: NodeJS.Platform
  VELNOR_BROWSER?: string
}

test.each<Machine>([
  {
    name: 'the choice of the person wins',
    there: ['/my/own', '/bin/chromium'],
    VELNOR_BROWSER: '/my/own',
    found: '/my/own',
  },
  {
    name: 'the path comes before the usual places',
    there: ['/opt/google/chrome/chrome', '/bin/google-chrome'],
    found: '/bin/google-chrome',
  },
  { name: 'a snap, by one of its names', there: [snap, '/bin/chromium-browser'], found: snap },
  {
    name: 'any other before a snap',
    there: [snap, '/bin/chromium-browser', '/bin/microsoft-edge'],
    found: '/bin/microsoft-edge',
  },
  { name: 'a Mac', system: 'darwin', there: [mac], found: mac },
  { name: 'Windows', system: 'win32', there: [edge, chrome], found: chrome },
  { name: 'none', there: [], found: null },
])('$name', ({ there, found, system = 'linux', VELNOR_BROWSER }) => {
  const environment = { PATH: '/usr/bin:/bin:/snap/bin', VELNOR_BROWSER, ...windows }
  expect(findBrowser(environment, system, path => there.includes(path))).toBe(found)
})

test('a wrong choice is told, not passed over', () => {
  expect(() =>
    findBrowser({ VELNOR_BROWSER: '/gone', PATH: '/bin' }, 'linux', path => path === '/bin/chromium'),
  ).toThrow('/gone')
})
