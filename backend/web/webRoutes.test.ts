import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import fastify from 'fastify'
import { expect, onTestFinished, test } from 'vitest'
import type { Backend } from '../Backend'
import { readSettings } from '../settings'
import { webRoutes } from './webRoutes'

test('a page that is open when a newer build takes its place still gets its parts, and only those are kept', async () => {
  const root = mkdtempSync(join(tmpdir(), 'velnor-pages-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  for (const build of ['old', 'new']) {
    mkdirSync(join(root, build, 'assets'), { recursive: true })
    writeFileSync(join(root, build, 'index.html'), '<head></head>')
    writeFileSync(join(root, build, 'assets', `${build}.js`), build)
  }
  let current = 'old'
  const server = fastify()
  webRoutes({
    server,
    settings: readSettings({ VELNOR_BASE_URL: 'http://127.0.0.1' }),
    pages: () => join(root, current),
  } as unknown as Backend)
  const get = async (url: string) => {
    const { statusCode, body, headers } = await server.inject(url)
    const isKept = String(headers['cache-control']).includes('immutable')
    return [statusCode === 200 ? body : statusCode, isKept]
  }

  expect((await server.inject('/')).headers['cache-control']).toBe('no-store')
  current = 'new'
  expect([await get('/assets/old.js'), await get('/assets/new.js'), await get('/assets/none.js')]).toEqual([
    ['old', true],
    ['new', true],
    [404, false],
  ])
})
