import type { MermaidConfig } from 'mermaid'

/** The picture, or the reasons why there is none. */
export type Drawing = { svg: string; errorLines?: never } | { svg?: never; errorLines: string[] }

const settings: MermaidConfig = {
  startOnLoad: false,
  securityLevel: 'strict',
  htmlLabels: false,
  suppressErrorRendering: true,
  // Gives labels a solid background. Otherwise the arrow is seen through them.
  themeCSS: '.edgeLabel .label rect { opacity: 1 }',
  // Settings that the source of a diagram may not change.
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

/**
 * A word that is too long freezes the window: to break it into lines, the renderer measures it again for each letter.
 */
const longWord = /\S{5000}/

/** The renderer itself limits flowcharts to 500. Of other kinds, this many take seconds. */
const MOST_ARROWS = 1000
const arrow = /--+|\.\.+/g
const tooManyArrows: Drawing = { errorLines: ['This diagram has too many arrows to be drawn.'] }

/** These kinds of diagrams draw as many boxes as a number in their source says, which can be millions. */
const endlessBoxes = new Map([
  ['packet', /(?:^|[-+ \t])\d{5}/m],
  ['block', /(?:columns[ \t]+|:)\d{4}/],
])

/**
 * Draws a diagram. The renderer measures words in the page, so it runs in the thread of the window and cannot be
 * stopped. Sources that would take too long are therefore refused before.
 */
export async function drawDiagram(text: string, isDark: boolean): Promise<Drawing> {
  if (longWord.test(text)) return { errorLines: ['This diagram holds a word that is too long to be drawn.'] }
  if ((text.match(arrow)?.length ?? 0) > MOST_ARROWS) return tooManyArrows
  const mermaid = await loadRenderer()
  if (!mermaid) return { errorLines: [] }
  try {
    mermaid.initialize({ ...settings, ...lookOfPage(isDark) })
    const tooMany = endlessBoxes.get(mermaid.detectType(text))
    if (tooMany?.test(text.replace(/"[^"\n]*"/g, ''))) {
      return { errorLines: ['This diagram has too many boxes to be drawn.'] }
    }
    // A new id each time: the renderer removes the former picture with the same id, even if it then fails.
    const { svg } = await mermaid.render(`mermaid-${crypto.randomUUID()}`, text)
    return { svg }
  } catch (error) {
    const message = error instanceof Error ? error.message.trim() : ''
    if (message.startsWith('Edge limit')) return tooManyArrows
    return { errorLines: message ? message.split('\n') : [] }
  }
}

const slices = ['#4b7ed1', '#3f9a68', '#b8862f', '#a45fb3', '#3a97a1', '#c75f4f', '#7a8296', '#8566cf']

/** Boxes, lines and words look like the page around them. */
function lookOfPage(isDark: boolean): MermaidConfig {
  const styles = getComputedStyle(document.documentElement)
  const valueOf = (name: string) => styles.getPropertyValue(`--${name}`).trim()
  const fontFamily = valueOf('font-ui')
  const [text, line, border] = ['color-text', 'color-text-muted', 'color-text-disabled'].map(valueOf)
  const [ground, box] = ['color-surface', isDark ? 'color-raised' : 'color-window'].map(valueOf)
  const themeVariables = {
    ...{ fontFamily, fontSize: '14px', background: ground, edgeLabelBackground: ground },
    ...{ textColor: text, titleColor: text, nodeTextColor: text, classText: text, labelTextColor: text },
    ...{ actorTextColor: text, signalTextColor: text, loopTextColor: text, noteTextColor: text, labelColor: text },
    ...{ mainBkg: box, actorBkg: box, labelBoxBkgColor: box, noteBkgColor: box, clusterBkg: ground },
    ...{ nodeBorder: border, actorBorder: border, labelBoxBorderColor: border, noteBorderColor: border },
    ...{ clusterBorder: border, actorLineColor: border },
    ...Object.fromEntries(slices.map((colour, index) => [`pie${index + 1}`, colour])),
    ...{ pieOpacity: '1', pieStrokeColor: ground, pieOuterStrokeColor: ground, pieSectionTextColor: '#ffffff' },
    ...{ pieTitleTextSize: '18px', pieTitleTextColor: text, pieLegendTextColor: text },
    ...{ lineColor: line, arrowheadColor: line, signalColor: line, transitionColor: line },
  }
  return { theme: isDark ? 'dark' : 'default', fontFamily, themeVariables }
}

async function loadRenderer() {
  try {
    return (await import('mermaid')).default
  } catch (error) {
    console.error('The renderer of diagrams could not be loaded', error)
    return null
  }
}
