import type { Page } from 'puppeteer-core'

const letters = 5

/** The longest time from a key on one device until the other shows its letter. Both have the same page open. */
export async function timeLetters(writer: Page, reader: Page): Promise<number> {
  const times: number[] = []
  for (let typed = 'ж'; typed.length <= letters; typed += 'ж') {
    const startedAt = Date.now()
    await writer.keyboard.type('ж')
    await reader.waitForFunction(text => document.body.textContent.includes(text), { polling: 'mutation' }, typed)
    times.push(Date.now() - startedAt)
  }
  return Math.max(...times)
}
