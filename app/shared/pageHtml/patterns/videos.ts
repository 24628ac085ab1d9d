/** An address on YouTube that may name a video: channels and "@" pages do not. */
const youtubeAddressPattern =
  /^(?:https?:\/\/)?(?:(?:www\.|music\.)?youtube\.com|youtu\.be)\/(?!channel\/)(?!@)[^\s"'<>]*$/

const embedFolder = 'https://www.youtube.com/embed/'
const watchPage = 'https://www.youtube.com/watch?v='

export function isVideoAddress(address: string): boolean {
  return youtubeAddressPattern.test(address)
}

function videoIdOf(address: string): string | null {
  if (!isVideoAddress(address)) return null
  const id = /\/embed\/([\w-]+)/.exec(address) ?? /youtu\.be\/([\w-]+)/.exec(address) ?? /[?&]v=([\w-]+)/.exec(address)
  return id?.[1] ?? null
}

/** Any other address of the site, such as that of a playlist, would be lost in a player. */
export function namesVideo(address: string): boolean {
  return videoIdOf(address) !== null
}

/** In seconds. */
export function videoStartOf(address: string): number {
  return Number(/[?&#](?:t|start)=(\d+)/.exec(address)?.[1] ?? 0)
}

/** The address that a player shows. Only ever one of YouTube's player pages, or none. */
export function videoEmbedAddress(address: string): string {
  const id = videoIdOf(address)
  return id ? embedFolder + id : ''
}

/** The address that a person would open. */
export function videoWatchAddress(address: string): string {
  const id = videoIdOf(address)
  return id ? watchPage + id : address
}
