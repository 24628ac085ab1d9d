import { createId } from '../../createId'
import type { PageHtml } from '../../records'
import { htmlOf, isContainer, isTask, readElements, taskIdOf, type Blocks, type PageElement } from './elements'
import { withEachPictureOnce, withSamePictures } from './joinPictures'
import { withSameTasks } from './joinTasks'
import { mergeBlocks, type MergeOptions } from './mergeBlocks'
import { withEachLineOnce } from './withEachLineOnce'
import { withSameTitles } from './withSameTitles'

/**
 * Joins two changes of one page, for example one made here and one made on another device. `base` is the content from
 * which both began.
 *
 * Example: "Call Ada" became "Call Ada today" here, and "Phone Ada" there. The answer is "Phone Ada today". Where both
 * changed the same words, both versions stay: a person can remove what is too much, but nobody can bring back what was
 * lost.
 *
 * A page is joined as a row of lines (`listLines`), in which lists are only a property of each. So a line stands there
 * once, also where one person moved or indented it while another wrote in it. One that was broken meanwhile, or joined with
 * another, can stand there twice.
 */
export function mergeContent(
  givenBase: PageHtml,
  givenOurs: PageHtml,
  givenTheirs: PageHtml,
  options: MergeOptions = {},
): PageHtml {
  if (givenTheirs === givenBase || givenOurs === givenTheirs) return givenOurs
  if (givenOurs === givenBase) return givenTheirs
  const [base, ours, theirs] = withSameTitles(givenBase, givenOurs, givenTheirs)
  if (theirs === base || ours === theirs) return ours
  if (ours === base) return theirs
  const former = readElements(base)
  const sides = withSameTasks(...withSamePictures(readElements(ours), readElements(theirs), former), former)
  const merged = withEachPictureOnce(mergeBlocks(former, ...sides, options), [former, ...sides])
  const content = withEachTaskOnce(merged).map(htmlOf).join('') || '<p></p>'
  // Otherwise "pasta" under Monday and under Thursday are two lines of two people.
  return options.haveSameLines ? withEachLineOnce(content, givenBase, [givenOurs, givenTheirs]) : content
}

/**
 * A task that both sides have moved is there twice by now. The second one is removed, or becomes a task of its own if
 * it differs from the first.
 */
export function withEachTaskOnce(blocks: Blocks, seen = new Map<string, string>()): Blocks {
  return blocks.flatMap(node => {
    if (typeof node === 'string' || !isContainer(node)) return node
    const id = taskIdOf(node)
    if (id && seen.get(id) === htmlOf(node)) return []
    const isSecond = id && seen.has(id)
    if (id && !isSecond) seen.set(id, htmlOf(node))
    const children = withEachTaskOnce(node.children, seen).map(child =>
      isSecond && isTask(child) ? withNewId(child) : child,
    )
    return children.length || !node.children.length ? { ...node, children } : []
  })
}

function withNewId(task: PageElement): PageElement {
  return { ...task, attributes: new Map(task.attributes).set('id', `"${createId()}"`) }
}
