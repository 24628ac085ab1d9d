// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { CloudService } from './CloudService'
import { openTestWindow } from '../testing/openTestWindow'
import { useAuthStore } from './useAuthStore'

test('the end of the session asks for a new one, unless the account has just been deleted with it', async () => {
  const { services } = openTestWindow()
  const auth = useAuthStore()
  auth.initialize({ id: 'me', email: 'me@velnor', credentials: { accessToken: 'token' } })
  const answers = [{ status: 200 }, { status: 500 }]
  const asked: boolean[] = []
  const User = {
    async delete() {
      await auth.endSession()
      asked.push(auth.isSessionOver)
      return answers.pop()
    },
  }
  const Auth = { forgetPictures: () => Promise.resolve({ status: 200 }) }
  services.cloudService = { Auth, User } as unknown as CloudService

  expect([await auth.deleteAccount(), auth.isSessionOver]).toEqual([false, true])
  expect([await auth.deleteAccount(), auth.isSessionOver, auth.user]).toEqual([true, false, null])
  expect(asked).toEqual([false, false])
})
