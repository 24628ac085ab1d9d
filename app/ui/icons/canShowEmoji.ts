let isKnownToShow: boolean | undefined

/** Some Linux desktops have no font for emoji, and draw empty boxes. A box has no colour. */
export function canShowEmoji(): boolean {
  return (isKnownToShow ??= globalThis.window?.config?.os !== 'linux' || drawsColour())
}

function drawsColour(): boolean {
  const size = 8
  const canvas = new OffscreenCanvas(size, size).getContext('2d', { willReadFrequently: true })
  if (!canvas) return true
  canvas.font = `${size}px sans-serif`
  canvas.fillText('\u{1F680}', 0, size)
  return canvas.getImageData(0, 0, size, size).data.some((value, index) => index % 4 === 0 && value > 0)
}
