/** Converts the image at an address to PNG, in its own size and with a transparent background. */
export async function toPng(address: string): Promise<Blob> {
  const image = Object.assign(new Image(), { crossOrigin: 'anonymous', src: address })
  await image.decode()
  const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight)
  canvas.getContext('2d')!.drawImage(image, 0, 0)
  return canvas.convertToBlob({ type: 'image/png' })
}
