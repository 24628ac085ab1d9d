import '../../tests/harness/seededRandom'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { CrashingApplication } from '../../tests/harness/CrashingApplication'
import { IdleTime } from './base/IdleTime'
import { RandomUser } from './testing/RandomUser'

const crashes = 100

test('whatever was confirmed survives a hundred crashes, and nothing else comes or goes', async () => {
  // The dying complain that their database is closed.
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  // As long as a start leaves the folder alone, so that the window has its first pages.
  vi.spyOn(IdleTime.prototype, 'comeSoon').mockImplementation(() => wait(Math.random() * 60))
  const application = await CrashingApplication.start()
  const user = new RandomUser(() => application.window, application.vault.id)

  for (let crash = 1; crash <= crashes; crash++) {
    for (let steps = Math.random() * 30; steps > 0; steps--) {
      user.act()
      await wait(Math.random() * 3)
    }
    await application.crash()
    await application.restart()

    const { pages, folders, images, files } = await application.read()
    const wrong = [
      ...user.compare('documents', pages),
      ...user.compare('projects', folders),
      ...user.compare('images', images),
      ...files.map(path => `The file ${path} is nobody's`),
    ]
    expect(wrong, `after ${crash} crashes`).toEqual([])
  }
  await application.remove()
}, 120_000)
