/** Runs in the page: the window's work for each step through a list, layout included. Answers the 95th percentile. */
export async function scrollAndFilter(tab: string, texts: string[]): Promise<number> {
  const list = document.querySelector(`${tab} .virtual-list`)!
  const field = document.querySelector<HTMLInputElement>(`${tab} input`)!
  const times: number[] = []
  async function time(act: () => void): Promise<void> {
    await new Promise(requestAnimationFrame)
    const before = performance.now()
    act()
    await Promise.resolve()
    list.getBoundingClientRect()
    times.push(performance.now() - before)
  }

  for (let step = 0; step < 40; step++) {
    await time(() => {
      list.scrollTop += 240
      list.dispatchEvent(new Event('scroll'))
    })
  }
  for (const text of texts) {
    for (let length = 1; length <= text.length; length++) {
      await time(() => {
        field.value = text.slice(0, length)
        field.dispatchEvent(new Event('input'))
      })
    }
  }
  return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)]!
}
