/**
 * On paper nothing can be scrolled. A table has letters as small as it takes for its columns to stand side by side with
 * all words whole. The stylesheet knows how wide the sheet is, but only a measured table tells how wide its words are.
 */
export function fitPrintedTables(): void {
  window.addEventListener('beforeprint', () => {
    for (const table of document.querySelectorAll<HTMLElement>('.ProseMirror table')) {
      table.classList.add('measured')
      const letter = parseFloat(getComputedStyle(table).fontSize)
      table.style.setProperty('--least-width', String(table.offsetWidth / letter))
      table.classList.remove('measured')
    }
  })
}
