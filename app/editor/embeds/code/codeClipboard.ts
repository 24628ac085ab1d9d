import { Fragment, Slice, type Node, type NodeType } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { asPasted } from '../../paste/pasting'
import { insertBlocks } from '../insertBlocks'

const githubClasses =
  '.highlight, .tab-size, .diff-table, .js-diff-table, .js-file-line-container, .js-code-nav-container, .js-tagsearch-file, .blame-hunk'
const githubAttributes =
  '[data-diff-anchor], [data-paste-markdown-skip], [data-tagsearch-lang], [data-tagsearch-path], .blame-hunk'

/** On Windows, copied code gets line ends that programs there expect ("\r\n"). The page keeps "\n". */
export function windowsLineEnds(type: NodeType): Plugin {
  function withLineEnds(block: Node): Node {
    if (block.type !== type || !block.textContent) return block
    return block.copy(Fragment.from(type.schema.text(block.textContent.replace(/\r?\n/g, '\r\n'))))
  }

  return new Plugin({
    key: new PluginKey('codeblockEndlineTransform'),
    props: {
      transformCopied(slice) {
        // Dragging a block within the page also comes through here. It must stay unchanged.
        if (window.event?.type === 'dragstart') return slice
        return new Slice(Fragment.from(slice.content.content.map(withLineEnds)), slice.openStart, slice.openEnd)
      },
    },
  })
}

/** GitHub shows code in a table. Pasted here, it becomes a block of code instead of a table. */
export function githubCodePaste(type: NodeType): Plugin {
  return new Plugin({
    key: new PluginKey('GithubCodePaste'),
    props: {
      handlePaste({ state: { selection, tr }, dispatch }, { clipboardData }) {
        if (!clipboardData || selection.$from.parent.type === type) return false
        const listing = findListing(clipboardData.getData('text/html'))
        const text = clipboardData.getData('text/plain').replace(/\r\n?/g, '\n')
        if (!listing || !text) return false

        const language = listing.getAttribute('data-tagsearch-lang')?.toLowerCase() || null
        insertBlocks(tr, [type.create({ language }, type.schema.text(text))])
        dispatch(asPasted(tr, { isFinished: true }))
        return true
      },
    },
  })
}

function findListing(html: string): Element | null {
  if (!/<table|blame-hunk/i.test(html)) return null
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const candidate = body.querySelector('table') ?? body.querySelector('.blame-hunk')
  return candidate?.matches(githubClasses) && candidate.matches(githubAttributes) ? candidate : null
}
