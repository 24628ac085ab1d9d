// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { h, nextTick, render, type Component } from 'vue'
import type { Document } from '@/shared/records'
import { useAnonymousDocumentStore } from '@/store'
import { openTestWindow } from '@/store/testing/openTestWindow'
import RenderHtml from './RenderHtml.vue'
import RuntimeTemplate from './RuntimeTemplate.vue'

const { app, services } = openTestWindow(undefined, { baseUrl: 'https://cloud.example' })
app.use(services.router)
vi.stubGlobal('fetch', () => Promise.resolve(new Response()))

function show(html: string, renderer: Component = RenderHtml): Element {
  const root = document.createElement('div')
  render(Object.assign(h(renderer, { html }), { appContext: app._context }), root)
  return root.firstElementChild!
}

test.each([
  ['<p onclick="run()" style="position:fixed" class="modal" id="app">{{ a }}</p>', '<p>{{ a }}</p>'],
  ['<script>run()</script><style>*{}</style><svg onload="run()"><text>a</text></svg>', ''],
  ['<a href=" javascript:run()">a</a><a href="/auth/login">b</a>', '<a>a</a><a>b</a>'],
  [
    '<iframe src="https://example.com" srcdoc="a"></iframe><form><input name="attributes"><input name="textContent"></form>![',
    '![',
  ],
  ['<img src="javascript:run()" onerror="run()"><constructor>a</constructor>', 'a'],
  [
    '<p>a [![b](https://example.com/b.png)](javascript:run()) ![](javascript:run()) <code>![](https://example.com)</code></p>',
    '<p>a <a class="text-picture"><img src="https://example.com/b.png" alt="b"></a> ![](javascript:run()) <code>![](https://example.com)</code></p>',
  ],
  [
    '<table><tbody><tr><td style="text-align: right; position: fixed">1</td><td>2</td></tr></tbody></table>',
    '<table dir="auto"><tbody><tr><td style="text-align: right;">1</td><td>2</td></tr></tbody></table>',
  ],
  ['<mark class="text-highlight other">a</mark><p><b>open', '<mark class="text-highlight">a</mark><p><b>open</b></p>'],
])('%s shows as %s', (html, shown) => {
  expect(show(html).innerHTML.replace(/<!--.*?-->/g, '')).toBe(shown)
})

test('lines that hold the bytes of a picture are not drawn', () => {
  const line = `<p>[image1]: &lt;data:image/png;base64,${'A'.repeat(20_000)}&gt;</p>`
  expect(show(`<p>a</p>${line}`).textContent).toBe('a')
})

test('a component is given no attribute that runs or replaces anything', () => {
  const image = show(
    '<image-component src="https://example.com/a.png" width="9" onload="run()" innerHTML="b">',
  ).querySelector('img')!
  expect(image.getAttributeNames().sort()).toEqual(['src', 'width'])
})

test('the words of a picture stand in for it when it does not come', async () => {
  const page = show('<p>Build ![passing](https://example.com/badge.svg)</p>')
  page.querySelector('img')!.dispatchEvent(new Event('error'))
  await nextTick()
  expect(page.querySelector('img')).toBeNull()
  expect(page.textContent).toBe('Build passing')
})

test('a player shows a video of the video host or nothing', () => {
  const sourceOf = (src: string) =>
    show(`<div data-youtube-video><iframe src="${src}"></iframe></div>`).querySelector('iframe')?.src
  expect(sourceOf('https://www.youtube.com/embed/abc?autoplay=1')).toBe('https://www.youtube.com/embed/abc')
  expect(sourceOf('https://example.com/embed/abc')).toBeUndefined()
})

test.each([RenderHtml, RuntimeTemplate])('an issue without its record shows as the page remembers it', renderer => {
  const html =
    '<p>see <github-link url="https://github.com/o/r/issues/7" id="github_Issue/o/r/issues/7"></github-link>, ' +
    '<jira-link id="ABC-1" url="javascript:run()"></jira-link> and ' +
    '<linear-link url="https://linear.app/t/issue/T-1" id="2" title="Do it" identifier="T-1"></linear-link></p>'
  const page = show(html, renderer)
  expect(page.textContent).toBe('see #7, ABC-1 and T-1 Do it')
  expect([...page.querySelectorAll('a')].map(({ href }) => href)).toEqual([
    'https://github.com/o/r/issues/7',
    'https://linear.app/t/issue/T-1',
  ])
})

test('a published page links what is published and takes its images from the backend', async () => {
  services.router.addRoute({ path: '/sharing/:id', name: 'sharing-id', component: {} })
  await services.router.push('/sharing/share')
  app
    .runWithContext(useAnonymousDocumentStore)
    .addDocuments([{ id: 'a', title: 'Plan', sharingUuid: 'plan' } as Document])

  const page = show(
    '<inline-document-link id="a"></inline-document-link><inline-document-link id="b"></inline-document-link><image-component id="c">',
  )
  expect(page.querySelector('a.enabled')?.getAttribute('href')).toBe('/sharing/plan')
  expect(page.textContent).toMatch(/Plan\s+Private document/)
  expect(page.querySelector('img')?.src).toBe('https://cloud.example/api/images/sharing/share/c')
})
