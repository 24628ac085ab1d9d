import type { AppServices } from '@/services'
import { namedModals } from '@/ui/namedScreens'
import { toPng } from '../toPng'
import { extensionOf } from './acceptFiles'

export function openImage({ modalStack }: AppServices, src: string): Promise<void> {
  return modalStack.show({ component: namedModals.ImageModal, bind: { src }, givesWay: true })
}

export async function copyImage({ utils }: AppServices, src: string): Promise<void> {
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': toPng(src) })])
    utils.showMiscNotification('Copied image to clipboard')
  } catch (error) {
    console.error('An image could not be copied', error)
    utils.showErrorNotification('The image could not be copied')
  }
}

export async function downloadImage({ utils }: AppServices, src: string, name?: string): Promise<void> {
  try {
    if (!src) throw new Error('It cannot be had now')
    const response = await fetch(src)
    if (!response.ok) throw new Error(`The answer was ${response.status}`)
    const image = await response.blob()
    await utils.fileSystem.saveAs(image, name ?? nameOf(src, image))
  } catch (error) {
    console.error('An image could not be read for saving', error)
    utils.showErrorNotification('The image could not be downloaded')
  }
}

/** The name of the file, or "image.png" (by its type) if the address has none. */
function nameOf(src: string, { type }: Blob): string {
  const path = src.startsWith('data:') ? '' : decodeURIComponent(new URL(src, location.href).pathname)
  const name = path.split(/[/\\]/).at(-1)!
  return /.\.\w+$/.test(name) ? name : `image.${extensionOf({ name: '', type })}`
}
