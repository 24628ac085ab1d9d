// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { installServices, type AppServices } from '@/services'
import { createApp, h } from 'vue'
import DocumentIcon from './DocumentIcon.vue'

const stored = { id: 'trip', icon: '🚀', dailyDoc: '2026-05-01' }

test.each([
  { name: 'an emoji, also for a day', props: { document: stored, size: 16 }, text: '🚀', width: '16px' },
  { name: 'a sign for other pages', props: { document: { id: 'plan' }, size: 16 }, pictures: 1 },
  { name: 'nothing for "no_page"', props: { document: { id: 'no_page' } }, pictures: 0 },
  {
    name: 'the page of the id before the given one',
    props: { entityId: 'trip', document: { id: 'plan' } },
    text: '🚀',
  },
  { name: 'nothing for an id without a page', props: { entityId: 'gone', document: stored }, pictures: 0 },
])('shows $name', ({ props, text = '', width, pictures = 0 }) => {
  const root = document.createElement('div')
  const app = createApp({ render: () => h(DocumentIcon, props) })
  const page = { byId: (id: string) => (id === 'trip' ? stored : null) }
  installServices(app, { entities: { page } } as unknown as AppServices)
  app.mount(root)

  expect(root.textContent).toBe(text)
  expect(root.querySelectorAll('svg')).toHaveLength(pictures)
  if (width) expect(root.querySelector<HTMLElement>('.document-icon--icon')!.style.width).toBe(width)
  app.unmount()
})
