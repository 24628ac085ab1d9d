import { factsPath, type FirstFacts, type PageFacts, secretHeader } from './PageFacts'

/**
 * What the host knows when the page begins. Settings have to answer at once, so the page cannot begin without them. A
 * page that is loaded anew asks again: the script that the host put there still has the facts of the first one.
 */
export function readFacts(windowSecret: string, firstFacts: FirstFacts): PageFacts {
  if (performance.timeOrigin < firstFacts.madeAt) return firstFacts
  const request = new XMLHttpRequest()
  request.open('GET', factsPath, false)
  request.setRequestHeader(secretHeader, windowSecret)
  request.send()
  return JSON.parse(request.responseText) as PageFacts
}
