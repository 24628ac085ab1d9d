import { toDataUrl } from '@/shared/bytes'

/** Bytes. A larger photo would hold up the program into which it is pasted. */
const MOST_BYTES = 1_000_000
/** Pixels. What is copied in its place is as wide as a page shows it, which also fits on paper. */
const WIDTH_OF_COPY = 640
const READ_AT_ONCE = 4

/** Of selected pictures, by their addresses. Null for one that is not ready, or cannot be had. */
const copies = new Map<string, string | null>()
let selected: readonly string[] = []
let running = 0
/** Whether names were copied in place of pictures, and the person has done nothing since. */
let isCopiedEarly = false

/**
 * What other programs get of pictures that a page shows: addresses that contain them ("data:image/jpeg;..."). The browser
 * takes data only during the event, and waits for no picture then. So what was copied too early is copied once more when
 * all are ready, unless the person has gone on by then.
 */
export function copyForOthers(pictures: readonly HTMLImageElement[]): (string | null)[] {
  prepareCopies(pictures)
  isCopiedEarly = running > 0 && window.event?.type === 'copy'
  for (const event of ['keydown', 'pointerdown', 'blur']) addEventListener(event, goOn, { capture: true, once: true })
  return selected.map(address => copies.get(address) ?? null)
}

function goOn(): void {
  isCopiedEarly = false
}

/** Selected pictures may be copied next. */
export function prepareCopies(pictures: readonly HTMLImageElement[]): void {
  selected = pictures.map(({ src }) => src)
  for (const address of copies.keys()) if (!selected.includes(address)) copies.delete(address)
  for (let count = running; count < READ_AT_ONCE; count++) void prepareNext()
}

async function prepareNext(): Promise<void> {
  const address = selected.find(address => !copies.has(address))
  if (!address) return
  copies.set(address, null)
  running++
  // The browser gives nothing of other sites.
  const copy = await readCopy(address).catch(() => null)
  if (copies.has(address)) copies.set(address, copy)
  running--
  void prepareNext()
  if (running === 0 && isCopiedEarly) document.execCommand('copy')
}

async function readCopy(address: string): Promise<string | null> {
  const picture = await (await fetch(address)).blob()
  if (!picture.type.startsWith('image/')) return null
  // Words on a picture of a screen, which is a PNG, could not be read any more.
  const isPhoto = picture.type === 'image/jpeg' && picture.size > MOST_BYTES
  return toDataUrl(isPhoto ? await makeSmaller(picture) : picture)
}

async function makeSmaller(photo: Blob): Promise<Blob> {
  // Unlike an element, this is not drawn by the window, which would stand still for a tenth of a second.
  const picture = await createImageBitmap(photo, { resizeWidth: WIDTH_OF_COPY, resizeQuality: 'medium' })
  const canvas = new OffscreenCanvas(picture.width, picture.height)
  canvas.getContext('2d')!.drawImage(picture, 0, 0)
  picture.close()
  return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.8 })
}
