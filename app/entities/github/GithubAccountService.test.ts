// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { GithubRestAnswer, GithubRestRequest } from '@/shared/github'
import { openTestWindow } from '@/store/testing/openTestWindow'

test.each<{ name: string; typed: string; answers: Record<string, number>; asked: string[] }>([
  {
    name: 'that leads on to https is asked there at once',
    typed: 'http://git.example/',
    answers: { 'https://git.example/api/v3': 401 },
    asked: ['https://git.example/api/v3', 'https://git.example/api/v3'],
  },
  {
    name: 'without https is asked as it was typed',
    typed: 'http://git.example',
    answers: {},
    asked: ['https://git.example/api/v3', 'http://git.example/api/v3'],
  },
  { name: 'by its name has https', typed: 'git.example', answers: {}, asked: ['https://git.example/api/v3'] },
])('an Enterprise server $name', async ({ typed, answers, asked }) => {
  const { services } = openTestWindow()
  const invoke = vi.fn((_service: string, _operation: string, { baseUrl = '' }: GithubRestRequest) =>
    Promise.resolve<GithubRestAnswer>({ data: null, status: answers[baseUrl] ?? -1 }),
  )
  Object.assign(services, { serviceRegistry: { invoke } })
  expect(await services.entities.github.connectEnterprise(typed, 'token')).toBe(false)
  expect(invoke.mock.calls.map(([, , { baseUrl }]) => baseUrl)).toEqual(asked)
})
