import type { MermaidConfig } from 'mermaid'

/** The picture, or why there is none. */
export type Drawing = { svg: string; errorLines?: never } | { svg?: never; errorLines: string[] }

const settings: MermaidConfig = {
  startOnLoad: false,
  securityLevel: 'strict',
  htmlLabels: false,
  suppressErrorRendering: true,
  themeVariables: { fontSize: '14px' },
  // Otherwise an arrow strikes its own label through.
  themeCSS: '.edgeLabel .label rect { opacity: 1 }',
  // What the text of a diagram cannot set for itself.
  secure: [
    'secure',
    'securityLevel',
    'startOnLoad',
    'maxTextSize',
    'maxEdges',
    'suppressErrorRendering',
    'htmlLabels',
    'themeCSS',
  ],
}

/** To break one into lines, each of its letters is measured with all before it, while the window waits. */
const longWord = /\S{5000}/

/** Two kinds of diagrams draw as many boxes as a number says. */
function hasEndlessBoxes(text: string): boolean {
  const code = text.replace(/"[^"\n]*"/g, '')
  return (
    (/^[ \t]*packet/m.test(code) && /(?:^|[-+ \t])\d{5}/m.test(code)) ||
    (/^[ \t]*block/m.test(code) && /(?:columns[ \t]+|:)\d{4}/.test(code))
  )
}

/** The renderer needs the page in which it measures its words. So it runs in the window's thread, and cannot be ended. */
export async function drawDiagram(text: string, isDark: boolean): Promise<Drawing> {
  if (hasEndlessBoxes(text)) return { errorLines: ['This diagram has too many boxes to be drawn.'] }
  if (longWord.test(text)) return { errorLines: ['This diagram holds a word that is too long to be drawn.'] }
  const mermaid = await loadRenderer()
  if (!mermaid) return { errorLines: [] }
  try {
    mermaid.initialize({ ...settings, theme: isDark ? 'dark' : 'default' })
    await mermaid.parse(text)
    // Always a new id: the renderer takes an earlier picture of the same id off the screen, even when it then fails.
    const { svg } = await mermaid.render(`mermaid-${crypto.randomUUID()}`, text)
    return { svg }
  } catch (error) {
    const message = error instanceof Error ? error.message.trim() : ''
    return { errorLines: message ? message.split('\n') : [] }
  }
}

async function loadRenderer() {
  try {
    return (await import('mermaid')).default
  } catch (error) {
    console.error('The renderer of diagrams could not be loaded', error)
    return null
  }
}
