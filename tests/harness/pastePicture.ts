import type { Page } from 'puppeteer-core'

/** 77 pixels wide, where the focus is. */
export function pastePicture(page: Page, height = 40): Promise<void> {
  return page.evaluate(async height => {
    const canvas = new OffscreenCanvas(77, height)
    canvas.getContext('2d')!.fillRect(0, 0, 77, height)
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([await canvas.convertToBlob()], 'moon.png', { type: 'image/png' }))
    document.activeElement!.dispatchEvent(
      new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }),
    )
  }, height)
}
