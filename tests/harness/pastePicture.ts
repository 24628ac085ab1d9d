import type { Page } from 'puppeteer-core'

/** 77 pixels wide, where the focus is. */
export function pastePicture(page: Page): Promise<void> {
  return page.evaluate(async () => {
    const canvas = new OffscreenCanvas(77, 40)
    canvas.getContext('2d')!.fillRect(0, 0, 77, 40)
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([await canvas.convertToBlob()], 'moon.png', { type: 'image/png' }))
    document.activeElement!.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  })
}
