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

/** Whether the address is that of one video. A playlist, for example, cannot be shown in a player. */
export function namesVideo(address: string): boolean {
  return videoIdOf(address) !== null
}

/** In seconds. */
export function videoStartOf(address: string): number {
  return Number(/[?&#](?:t|start)=(\d+)/.exec(address)?.[1] ?? 0)
}

/** The address of the player for this video. Empty for any address that is not one of YouTube's. */
export function videoEmbedAddress(address: string): string {
  const id = videoIdOf(address)
  return id ? embedFolder + id : ''
}

/** The address that a person would open. */
export function videoWatchAddress(address: string): string {
  const id = videoIdOf(address)
  return id ? watchPage + id : address
}
