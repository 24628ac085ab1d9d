import axe from 'axe-core'
import type { Page } from 'puppeteer-core'
import type { App } from 'vue'
import type { useAppSettingsStore } from '@/store'

declare global {
  interface Window {
    axe: typeof axe
  }
}

const themes = ['LIGHT', 'DARK'] as const
type Theme = (typeof themes)[number]

/** What would keep people from using the shown screen in either theme: unnamed controls, pale text and the like. */
export async function findSeriousFaults(page: Page, shown: readonly Theme[] = themes): Promise<string[]> {
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source)
  const faults: string[] = []
  for (const theme of shown) {
    await page.evaluate(chooseTheme, theme)
    await page.waitForSelector(`html.theme-${theme.toLowerCase()}`)
    faults.push(...(await page.evaluate(runAxe)).map(fault => `${theme} ${fault}`))
  }
  return faults
}

async function chooseTheme(theme: Theme): Promise<void> {
  const { __vue_app__: app } = document.querySelector('#app') as unknown as { __vue_app__: App }
  const store: unknown = app.config.globalProperties.$pinia._s.get('appSettings')
  await (store as ReturnType<typeof useAppSettingsStore>).updateThemeOptions(theme)
}

async function runAxe(): Promise<string[]> {
  const isEnding = ({ playState, effect }: Animation) =>
    playState === 'running' && effect?.getTiming().iterations !== Infinity
  // Halfway through a fade, no text has its contrast, and a fade begins some frames after its text is there.
  for (let stillFrames = 0; stillFrames < 5; stillFrames++) {
    await new Promise(requestAnimationFrame)
    if (document.getAnimations().some(isEnding)) stillFrames = 0
  }
  const { violations } = await window.axe.run({ resultTypes: ['violations'] })
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(node => `${id}: ${node.html.slice(0, 200)} ${node.failureSummary}`))
}
