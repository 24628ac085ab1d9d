import type { MermaidConfig } from 'mermaid'

/** The picture, or the reasons why there is none. */
export type Drawing = { svg: string; errorLines?: never } | { svg?: never; errorLines: string[] }

const settings: MermaidConfig = {
  startOnLoad: false,
  securityLevel: 'strict',
  htmlLabels: false,
  suppressErrorRendering: true,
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

export async function drawDiagram(text: string, isDark: boolean): Promise<Drawing> {
  const mermaid = await loadRenderer()
  if (!mermaid) return { errorLines: [] }
  try {
    mermaid.initialize({ ...settings, ...lookOfPage(isDark) })
    // A new id each time: the renderer removes the former picture with the same id, even if it then fails.
    const { svg } = await mermaid.render(`mermaid-${crypto.randomUUID()}`, text)
    return { svg }
  } catch (error) {
    const message = error instanceof Error ? error.message.trim() : ''
    if (message.startsWith('Edge limit')) return { errorLines: ['This diagram has too many arrows to be drawn.'] }
    return { errorLines: message ? message.split('\n') : [] }
  }
}

/** White words can be read on them, and they can be told from the page, light or dark. */
const accents = ['#4373c6', '#32814f', '#966c1e', '#9c56ab', '#2b7d87', '#bd5243', '#687084', '#7d5fc6']
const [blue, , , , , red, grey] = accents

/** Boxes, lines and words look like the page around them. What the renderer is not told, it makes of these colours. */
function lookOfPage(isDark: boolean): MermaidConfig {
  const styles = getComputedStyle(document.documentElement)
  const valueOf = (name: string) => styles.getPropertyValue(`--${name}`).trim()
  const fontFamily = valueOf('font-ui')
  const [text, line, border] = ['color-text', 'color-text-muted', 'color-text-disabled'].map(valueOf)
  const [ground, box] = ['color-surface', isDark ? 'color-raised' : 'color-window'].map(valueOf)
  const white = '#ffffff'

  const themeVariables = {
    ...{ darkMode: isDark, fontFamily, fontSize: '14px', background: ground },
    ...{ primaryColor: box, secondaryColor: box, tertiaryColor: ground, noteBkgColor: box },
    ...{ primaryTextColor: text, secondaryTextColor: text, tertiaryTextColor: text, noteTextColor: text },
    ...{
      primaryBorderColor: border,
      secondaryBorderColor: border,
      tertiaryBorderColor: border,
      noteBorderColor: border,
    },
    ...{ lineColor: line, arrowheadColor: line, signalColor: line, gridColor: border, scaleLabelColor: white },
    ...{ edgeLabelBackground: ground, labelBackgroundColor: ground, relationLabelBackground: ground },
    ...{ rowOdd: ground, rowEven: box, commitLabelBackground: ground, branchLabelColor: white },
    ...{ sectionBkgColor: box, sectionBkgColor2: box, altSectionBkgColor: ground, excludeBkgColor: box },
    ...{ taskBkgColor: blue, taskBorderColor: blue, activeTaskBkgColor: blue, activeTaskBorderColor: text },
    ...{
      doneTaskBkgColor: grey,
      doneTaskBorderColor: grey,
      critBkgColor: red,
      critBorderColor: red,
      todayLineColor: red,
    },
    ...{ taskTextColor: white, taskTextLightColor: white, taskTextDarkColor: white, taskTextOutsideColor: text },
    ...{ pieOpacity: '1', pieStrokeColor: ground, pieOuterStrokeColor: ground, pieSectionTextColor: white },
    ...{ pieTitleTextSize: '18px', pieTitleTextColor: text, pieLegendTextColor: text },
    ...coloursOf('pie', 1, 12),
    ...coloursOf('cScale', 0, 12),
    ...coloursOf('git', 0, 8),
    ...coloursOf('actor', 0, 6),
    ...Object.fromEntries(accents.map((_, index) => [`fillType${index}`, box])),
    xyChart: {
      ...{ backgroundColor: ground, titleColor: text, dataLabelColor: text, plotColorPalette: accents.join() },
      ...{ xAxisTitleColor: text, xAxisLabelColor: text, xAxisTickColor: line, xAxisLineColor: line },
      ...{ yAxisTitleColor: text, yAxisLabelColor: text, yAxisTickColor: line, yAxisLineColor: line },
    },
  }
  // No variable reaches these. Labels need a solid ground, or the arrow is seen through them.
  const themeCSS = `
    .edgeLabel .label rect { opacity: 1 }
    .lineWrapper line { stroke: ${line} }
    .grid .tick line { stroke: ${border} }
    .mindmap-node :is(circle, polygon) + .label text { text-anchor: middle }`
  return {
    ...{ theme: 'base', fontFamily, fontSize: 14, themeVariables, themeCSS },
    journey: { titleFontFamily: fontFamily, titleFontSize: '18px' },
    gantt: { useWidth: 648 },
  }
}

function coloursOf(name: string, first: number, amount: number): Record<string, string> {
  return Object.fromEntries(
    Array.from({ length: amount }, (_, index) => [`${name}${first + index}`, accents[index % accents.length]!]),
  )
}

async function loadRenderer() {
  try {
    return (await import('mermaid')).default
  } catch (error) {
    console.error('The renderer of diagrams could not be loaded', error)
    return null
  }
}
