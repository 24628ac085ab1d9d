import { renderFormula } from '@/shared/renderFormula'

addEventListener('message', ({ data: [expression, isDisplayed] }: MessageEvent<[string, boolean]>) =>
  postMessage(renderFormula(expression, isDisplayed)),
)
