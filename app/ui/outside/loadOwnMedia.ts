/** Answers what can be shown in place of an address, or null if it cannot be had; undefined for an address of others. */
export type MediaLoader = (address: string, isFilm: boolean) => Promise<string | null> | undefined

/**
 * Shows pictures and films that a service gives only to the signed-in person. Their elements remember the service's own
 * address, in `data-address`. A film is loaded when it is to be played; one that cannot be is opened at the service.
 * Answers how to let go of the films.
 */
export function loadOwnMedia(text: DocumentFragment, load: MediaLoader, open: (address: string) => void): () => void {
  for (const image of text.querySelectorAll('img')) {
    const address = image.src
    const loading = load(address, false)
    if (!loading) continue
    image.dataset.address = address
    image.removeAttribute('src')
    void loading.then(source => source && (image.src = source))
  }

  const films = [...text.querySelectorAll('video')]
  for (const film of films) {
    const address = film.src
    film.dataset.address = address
    // Without any address it would have no button to play it.
    Object.assign(film, { preload: 'none', src: 'data:video/mp4,' })
    let isAsked = false
    const play = async () => {
      if (isAsked) return
      isAsked = true
      const source = await load(address, true)
      if (source) film.src = source
      if (source) return film.play()
      if (source === null) open(address)
    }
    // By its button, by the keys, or anywhere on it. What it cannot play it tells by itself.
    for (const event of ['play', 'click']) film.addEventListener(event, () => void play().catch(() => undefined))
  }
  return () => films.forEach(({ src }) => src.startsWith('blob:') && URL.revokeObjectURL(src))
}
