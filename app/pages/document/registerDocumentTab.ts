import { TabType } from '@/shared/constants'
import { addEntityComponents } from '@/shell/tabs/ComponentsRepository'
import { resolveComponent } from '@/ui/shownComponent'

const loadEntityTab = () => import('./EntityTab.vue')
const loadTitleEditor = () => import('@/editor/title/TitleEditorWrapper.vue')

/** The editor is large: the window's frame is shown without it, and has it before anybody can open a page. */
export function registerDocumentTab(): void {
  addEntityComponents(TabType.DOCUMENT, {
    tab: () => resolveComponent(loadEntityTab),
    title: () => resolveComponent(loadTitleEditor),
    editorPlaceholder: () => "Type '/' for commands",
  })
  requestIdleCallback(() => void Promise.all([loadEntityTab(), loadTitleEditor()]), { timeout: 1000 })
}
