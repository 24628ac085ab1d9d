import { findChildren, type Editor } from '@tiptap/core'
import { Fragment, type Node } from '@tiptap/pm/model'
import { writePageHtml } from '@/shared/pageHtml'
import type { EditorContext } from '../EditorContext'
import { titleOf } from './selectionToPageContent'

/**
 * Saves a copy of the selection as a template in the same folder. Blocks that mention an event are left out, since an
 * event belongs to a certain day.
 */
export async function convertToTemplate({ state }: Editor, { documentId, services }: EditorContext): Promise<void> {
  const { entities, tracking, utils } = services
  if (state.selection.empty) return

  const selected = state.doc.cut(state.selection.from, state.selection.to)
  const blocks = selected.children.filter(block => !mentionsEvent(block))
  const original = entities.page.byId(documentId ?? '')
  await entities.page.create({
    title: titleOf(selected.children.filter(({ type }) => type.name !== 'table')).title,
    content: entities.page.prepareTemplate(writePageHtml(selected.copy(Fragment.from(blocks)))),
    template: true,
    projectId: original?.projectId ?? null,
  })
  utils.showMiscNotification('Template saved', {
    action: 'redirect',
    actionText: 'Go to template',
    callback: () => {
      void entities.view.openTemplates()
      tracking.trackEventV2('Template', { action: 'Open', source: 'Notification Convert To' })
    },
  })
}

function mentionsEvent(block: Node): boolean {
  return findChildren(block, ({ type }) => type.name === 'inlineEvent').length > 0
}
