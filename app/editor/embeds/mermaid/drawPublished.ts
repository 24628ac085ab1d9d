import { drawDiagram } from './drawDiagram'

// Draws the diagrams of a published page. Of the application, such pages load this alone.

const dark = matchMedia('(prefers-color-scheme: dark)')
const diagrams = [...document.querySelectorAll<HTMLElement>('.diagram')].map(source => ({
  source,
  text: source.textContent,
  picture: document.createElement('div'),
}))

async function draw(): Promise<void> {
  for (const { source, text, picture } of diagrams) {
    const { svg } = await drawDiagram(text, dark.matches)
    if (!svg) continue
    picture.className = dark.matches ? 'diagram dark' : 'diagram'
    picture.innerHTML = svg
    source.replaceWith(picture)
  }
}

dark.addEventListener('change', () => void draw())
void draw()
