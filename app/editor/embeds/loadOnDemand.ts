import { shallowRef, type ShallowRef } from 'vue'

/** A library that is fetched when it is first asked for. Whoever asks while drawing is drawn again once it is there. */
export function loadOnDemand<Library>(fetch: () => Promise<Library>) {
  const library: ShallowRef<Library | null> = shallowRef(null)
  let loading: Promise<void> | undefined

  /** Also resolves when it failed: what needs the library stays plain until somebody asks for it again. */
  function load(): Promise<void> {
    return (loading ??= fetch().then(
      loaded => void (library.value = loaded),
      (error: unknown) => {
        loading = undefined
        console.error('A library could not be loaded', error)
      },
    ))
  }

  function get(): Library | null {
    void load()
    return library.value
  }

  return { load, get }
}
