import { Extension, type Extensions } from '@tiptap/core'
import { Heading } from '@tiptap/extension-heading'
import { Placeholder } from '@tiptap/extensions'
import type { Node } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { TrailingNode } from '@/editor/blocks/TrailingNode'
import { OwnStep } from '@/editor/history/OwnStep'
import { UniqueId } from '@/editor/ids/UniqueId'
import { PlainKeys } from '@/editor/keyboard/PlainKeys'
import { EditorListItem } from '@/editor/lists/EditorListItem'
import { JoinedLists } from '@/editor/lists/JoinedLists'
import { EditorStarterKit } from '@/editor/marks/EditorStarterKit'
import { TypedSigns } from '@/editor/marks/TypedSigns'
import { leavePastedBlock } from '@/editor/paste/leavePastedBlock'
import { labelPatterns } from '@/shared/labels'
import { Code, CodeBlock, Link, Paragraph, starterKitSchema, TASK_NODE } from '@/shared/pageHtml'
import { CaptureKeys } from './CaptureKeys'
import { capturePaste } from './capturePaste'
import { CaptureTask } from './CaptureTask'

const Labels = Extension.create({
  name: 'labels',
  addProseMirrorPlugins: () => [new Plugin({ props: { decorations: ({ doc }) => decorateLabels(doc) } })],
})

const CaptureCode = CodeBlock.extend({
  addProseMirrorPlugins() {
    return [leavePastedBlock(this.type)]
  },
})

function decorateLabels(doc: Node): DecorationSet {
  const labels: Decoration[] = []
  doc.descendants(({ text = '' }, position) => {
    for (const { index, 0: match, 1: label = '' } of text.matchAll(labelPatterns.labelInText)) {
      const end = position + index + match.length
      labels.push(Decoration.inline(end - label.length, end, { class: 'label' }))
    }
  })
  return DecorationSet.create(doc, labels)
}

/** The part of a page that a quick note needs. */
export function captureExtensions(placeholder: () => string): Extensions {
  return [
    CaptureTask,
    OwnStep,
    EditorStarterKit.configure({ ...starterKitSchema, underline: false }),
    TypedSigns,
    Paragraph,
    EditorListItem,
    JoinedLists,
    Heading,
    Code,
    CaptureCode,
    Link.configure({ openOnClick: false }),
    UniqueId.configure({ types: [TASK_NODE] }),
    TrailingNode,
    PlainKeys,
    CaptureKeys,
    Labels,
    ...capturePaste,
    Placeholder.configure({ placeholder }),
  ]
}
