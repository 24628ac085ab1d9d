/** Drawn as those of the application, on 24 by 24 points. */
function sign(path: string, lineWidth = 1.75): string {
  const drawing =
    `<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' fill='none' stroke='#000' ` +
    `stroke-width='${lineWidth}' stroke-linecap='round' stroke-linejoin='round'><path d='${path}'/></svg>`
  return `url("data:image/svg+xml,${drawing.replace(/[<>#]/g, encodeURIComponent)}")`
}

/**
 * The look of the application's own pages (`theme.css`, `pageContent.css`), for any browser and in the reader's font. The
 * renderer of diagrams reads the variables with long names.
 */
const style = `
:root {
  color-scheme: light;
  --font-ui: system-ui, -apple-system, 'Segoe UI', 'Noto Sans', sans-serif;
  --color-window: #f3f4f6;
  --color-surface: #fff;
  --color-raised: #fff;
  --color-text: #1e2026;
  --color-text-secondary: #50545e;
  --color-text-muted: #5d616b;
  --color-text-disabled: #a2a6af;
  --field: #f6f7f8;
  --border: #1216211a;
  --border-strong: #12162133;
  --hover: #1216210d;
  --highlight: #ffe89a;
  --added: #1b7a3d33;
  --removed: #c2272e33;
  --accent: #38afb7;
  --link: #00727a;
}
@media screen and (prefers-color-scheme: dark) {
  :root {
    color-scheme: dark;
    --color-window: #16171a;
    --color-surface: #1c1d21;
    --color-raised: #25262b;
    --color-text: #e7e8eb;
    --color-text-secondary: #abaeb7;
    --color-text-muted: #999da8;
    --color-text-disabled: #62656e;
    --field: #141518;
    --border: #ffffff14;
    --border-strong: #ffffff29;
    --hover: #ffffff0f;
    --highlight: #f0c85052;
    --added: #6ed08f33;
    --removed: #ff8f8f33;
    --accent: #64d7de;
    --link: #64d7de;
  }
}

html {
  background: var(--color-surface);
  color: var(--color-text);
  font: 16px/26px var(--font-ui);
  -webkit-text-size-adjust: none;
  text-size-adjust: none;
}
body {
  max-width: 648px;
  margin: 0 auto;
  padding: min(12vh, 96px) 24px 32px;
  overflow-wrap: anywhere;
}
footer {
  margin-top: 64px;
  color: var(--color-text-muted);
  font-size: 12px;
}

p, h1, h2, h3, h4, h5, h6, li, th, td, .task {
  text-align: start;
  white-space: pre-wrap;
  unicode-bidi: plaintext;
}
[dir] :is(th, td) > p {
  text-align: match-parent;
  text-align: -webkit-match-parent;
}
@supports not ((text-align: match-parent) and (text-align: -webkit-match-parent)) {
  [dir] { text-align: start }
  [dir] [dir] { direction: inherit }
  [dir] :is(p, .task) {
    text-align: match-parent;
    text-align: -webkit-match-parent;
  }
}
p, ul, ol {
  margin: 0;
}
p:empty::before, .task:empty::after {
  content: '\\200b';
}
h1, h2, h3, h4, h5, h6 {
  margin: 14px 0 2px;
  font-size: 16px;
  font-weight: 600;
  line-height: 1.3;
}
h1 { font-size: 26px }
h2 { font-size: 21px }
h3 { font-size: 18px }
h5, h6 { color: var(--color-text-secondary) }
header h1 {
  margin: 0 0 24px;
  font-size: 32px;
}
main > :first-child { margin-top: 0 }

a {
  text-decoration-thickness: 1px;
  text-underline-offset: 3px;
}
:any-link { color: var(--link) }
:any-link:not(:hover) { text-decoration-color: color-mix(in srgb, currentcolor 40%, transparent) }
.sign { padding-inline-start: 20px }
.sign::before {
  position: absolute;
  width: 16px;
  height: 16px;
  margin-top: calc((1lh - 16px) / 2);
  margin-inline-start: -20px;
  background: currentcolor;
  -webkit-mask: var(--sign);
  mask: var(--sign);
  content: '';
}
.page { --sign: ${sign('M6 22a2 2 0 0 1-2-2V4a2 2 0 0 1 2-2h9l5 5v13a2 2 0 0 1-2 2zM14 2v6h6M10 9H8M16 13H8M16 17H8')} }
.folder { --sign: ${sign('M20 20a2 2 0 0 0 2-2V8a2 2 0 0 0-2-2h-8l-2-3H4a2 2 0 0 0-2 2v13a2 2 0 0 0 2 2z')} }
.event { --sign: ${sign('M8 2v3M16 2v3M3 9h18M5 3h14a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2z')} }
.date { color: var(--color-text-muted) }
nav > a {
  display: flex;
  gap: 8px;
  margin: 0 -8px;
  padding: 6px 8px;
  border-radius: 6px;
  text-decoration: none;
}
nav > :any-link { color: inherit }
nav > a:hover { background: var(--hover) }
nav > a > span {
  flex: none;
  box-sizing: border-box;
  width: 20px;
}

ul, ol { padding-inline-start: 26px }
li::marker { color: var(--color-text-muted) }
main > :is(ul, ol, blockquote) { margin: 4px 0 26px }
main > :is(ul, ol, blockquote) + :is(h1, h2, h3, h4, h5, h6) { margin-top: 40px }
li:has(> .task) { list-style: none }
.task::before {
  float: left;
  float: inline-start;
  box-sizing: border-box;
  width: 17px;
  height: 17px;
  margin-top: 4px;
  margin-inline-start: -26px;
  border: 1.5px solid var(--color-text-muted);
  border-radius: 5px;
  content: '';
}
.task.done {
  color: var(--color-text-muted);
  text-decoration: line-through;
}
.task.done::before {
  border: 0;
  background: ${sign('m7 12.5 3.5 3.5L17 9', 2.5)} center no-repeat var(--accent);
  content: '\\200b' / 'Done:';
}
.task > .date {
  display: inline-block;
  font-size: 12px;
}

blockquote {
  margin: 4px 0;
  padding: 2px 0;
  padding-inline-start: 16px;
  border-inline-start: 3px solid var(--border-strong);
  color: var(--color-text-secondary);
}
code, pre {
  font-family: ui-monospace, 'SF Mono', Menlo, Consolas, 'Noto Sans Mono', monospace;
  font-size: 13.5px;
}
code {
  padding: 2px 5px;
  border-radius: 4px;
  background: var(--hover);
}
pre, table, .formula {
  overflow-x: auto;
  scrollbar-color: var(--border-strong) transparent;
  scrollbar-width: thin;
}
pre {
  margin: 8px 0;
  padding: 12px 16px;
  border: 1px solid var(--border);
  border-radius: 6px;
  background: var(--field);
  line-height: 22px;
  tab-size: 4;
}
pre code {
  padding: 0;
  background: none;
}
kbd {
  padding: 1px 6px;
  border: 1px solid var(--border-strong);
  border-bottom-width: 2px;
  border-radius: 4px;
  background: var(--color-raised);
  font: 13px var(--font-ui);
}
hr {
  height: 1px;
  margin: 18px 0;
  border: 0;
  background: var(--border-strong);
}
mark, .text-highlight {
  border-radius: 2px;
  background: var(--highlight);
  color: inherit;
}
.diff--added { background: var(--added) }
.diff--removed {
  background: var(--removed);
  text-decoration: line-through;
}
sub, sup {
  font-size: .72em;
  line-height: 0;
}

table {
  display: block;
  margin: 8px 0 26px;
  font-size: 15px;
  line-height: 24px;
  overflow-wrap: break-word;
}
tbody {
  display: table;
  box-sizing: border-box;
  width: 100%;
  border: 1px solid var(--border-strong);
  border-radius: 6px;
  border-spacing: 0;
}
th, td {
  min-width: 48px;
  padding: 6px 10px;
  border: 0 solid var(--border);
  border-bottom-width: 1px;
  border-inline-end-width: 1px;
  vertical-align: top;
}
:is(th, td) > p { min-width: calc-size(max-content, min(size, 8em)) }
th {
  background: var(--hover);
  font-weight: 600;
}
tr > :last-child { border-inline-end: 0 }
tr:last-child > * { border-bottom: 0 }
.center { text-align: center }
.right { text-align: right }

img, iframe {
  display: block;
  max-width: 100%;
  height: auto;
  margin: 8px 0;
  border: 0;
  border-radius: 6px;
}
iframe {
  width: 100%;
  aspect-ratio: 16 / 9;
  background: #000;
}
.missing { display: block }
.text-picture .missing { display: inline }
.text-picture img {
  display: inline;
  margin: 0 0 2px;
  border-radius: 4px;
  vertical-align: text-top;
}
.formula {
  padding: 8px;
  overflow-y: hidden;
}
math { font-size: 1.12em }
.diagram { contain: paint }
.diagram > svg, .diagram > svg * { pointer-events: none !important }
.diagram > svg {
  display: block;
  max-width: 100%;
  height: auto;
  margin: 8px auto;
}

@media print {
  body {
    max-width: none;
    padding: 0;
  }
  pre { white-space: pre-wrap }
  table {
    display: table;
    width: 100%;
    border: 1px solid var(--border-strong);
    border-radius: 6px;
    border-spacing: 0;
    font-size: 12px;
    line-height: 1.5;
  }
  table:has(tr > :nth-child(8)) { font-size: 9px }
  table:has(tr > :nth-child(12)) { font-size: 7px }
  tbody { display: contents }
  tr:first-child:not(:has(> td, > [rowspan])) { display: table-header-group }
  th, td {
    min-width: 0;
    padding: .35em .5em;
  }
  h1, h2, h3, h4, h5, h6 { break-after: avoid }
  tr, pre, img, svg { break-inside: avoid }
  img, svg {
    max-height: 90vh;
    object-fit: contain;
    object-position: left;
  }
  .dark > svg { filter: invert(1) hue-rotate(180deg) brightness(1.12) }
  .sign::before {
    position: static;
    display: inline-block;
    margin: 0 4px 0 -20px;
    vertical-align: -2px;
  }
  .task::before, .sign::before, mark, .text-highlight { print-color-adjust: exact }
}`

export const publicStyle = style.replace(/\s+/g, ' ')
