import { isEqual } from 'lodash-es'
import type { BoundingBox, Page } from 'puppeteer-core'

/** Where an element is, once it stands still: a pointer that goes to where it was misses it. */
export async function boxOf(page: Page, selector: string): Promise<BoundingBox> {
  await page.waitForSelector(selector)
  for (let last: BoundingBox | null = null; ;) {
    const box = (await (await page.$(selector))?.boundingBox()) ?? null
    if (box && isEqual(box, last)) return box
    last = box
    await new Promise(resolve => setTimeout(resolve, 50))
  }
}
