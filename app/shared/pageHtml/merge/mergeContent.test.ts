/*
 * Checks mergeContent by handing it a former text and the two texts that two sides made of it, and
 * comparing what comes out with what is expected. Tables of cases fix the exact result for
 * paragraphs, tasks, pictures and diagrams, and a last test makes up a thousand pairs of edits and
 * asks only that no new word is missing. The sides are not interchangeable: where both count, ours
 * comes first or gives the form, so swapping the arguments would change many results. Pages are
 * plain strings of HTML built by small helpers, and apart from the random numbers of the last test
 * no state is shared.
 */
import { expect, test } from 'vitest'
import { mergeContent } from './mergeContent'

/**
 * The lines are joined with a backslash and the letter n, two characters, and not with a real line
 * break. So `diagram('graph', 'A')` has the expression `graph\nA` on one line of HTML, which is
 * the form that the merged attribute must have again.
 */
const diagram = (...lines: string[]) => `<mermaid-component expression="${lines.join('\\n')}"></mermaid-component>`

/**
 * The attributes stand in the order in which mergeAttributes writes those of a task: `data-type`,
 * `id`, `completed`, `start`. Another order here would fail the exact comparisons below. Without a
 * date `start` is the empty string, and then the whole attribute is left out, as `'' && …` gives
 * an empty string again.
 */
const task = (id: string, completed: boolean, text: string, start = '') =>
  `<li><div data-type="taskItemContent" id="${id}" completed="${completed}"${start && ` start="${start}"`}>${text}</div></li>`

// In each case `ours` and `theirs` both come from `base`. Where both changed the same words, ours
// stand first: Monday became Tuesday here and Friday there, which gives "Tuesday Friday". Where
// both gave a line another form, ours counts: "four" is an h2 here and an h3 there, `pick` finds
// no common name, and since all three are lines mergeElement takes the h2. A tick wins over no
// tick, whichever side has it. Some names go on from the case before them ("so has one that…"), so
// the order of the cases matters to a reader.
test.each([
  {
    name: 'joins changes of different paragraphs',
    base: '<p>one</p><p>two</p><p>three</p>',
    ours: '<p>one typed</p><p>two</p><p>three</p>',
    theirs: '<p>one</p><p>two</p><p>three</p><p>four</p>',
    merged: '<p>one typed</p><p>two</p><p>three</p><p>four</p>',
  },
  {
    name: 'joins changes of neighbouring items of one list',
    base: `<ul>${task('a', false, 'milk')}${task('b', false, 'bread')}</ul>`,
    ours: `<ul>${task('a', false, 'milk and eggs')}${task('b', false, 'bread')}</ul>`,
    theirs: `<ul>${task('a', false, 'milk')}${task('b', true, 'bread')}</ul>`,
    merged: `<ul>${task('a', false, 'milk and eggs')}${task('b', true, 'bread')}</ul>`,
  },
  {
    name: 'keeps the tick and the typed text of one task',
    base: `<ul>${task('a', false, 'milk')}</ul>`,
    ours: `<ul>${task('a', false, 'milk and eggs')}</ul>`,
    theirs: `<ul>${task('a', true, 'milk')}</ul>`,
    merged: `<ul>${task('a', true, 'milk and eggs')}</ul>`,
  },
  {
    name: 'keeps both texts where the same words changed',
    base: '<p>meet on Monday</p>',
    ours: '<p>meet on Tuesday</p>',
    theirs: '<p>meet on Friday</p>',
    merged: '<p>meet on Tuesday Friday</p>',
  },
  {
    name: 'leaves code in one piece where the same words changed',
    base: '<pre><code>run a</code></pre>',
    ours: '<pre><code>run b</code></pre>',
    theirs: '<pre><code>run c</code></pre>',
    merged: '<pre><code>run b c</code></pre>',
  },
  {
    name: 'takes what was typed on for the newer form of the same change',
    base: '<p></p>',
    ours: '<p>Hello world</p>',
    theirs: '<p>Hello</p>',
    merged: '<p>Hello world</p>',
  },
  {
    name: 'takes a word that was typed on for the newer form of its beginning',
    base: '<p>into the</p>',
    ours: '<p>into the woods</p>',
    theirs: '<p>into the woodshed and out</p>',
    merged: '<p>into the woodshed and out</p>',
  },
  {
    name: 'knows the begun words when the last of them is only two letters long',
    base: '<p>Anna</p>',
    ours: '<p>Anna goes home to</p>',
    theirs: '<p>Anna goes home tonight</p>',
    merged: '<p>Anna goes home tonight</p>',
  },
  {
    name: 'knows an earlier state of a word that somebody is typing',
    base: '<p>the last tr</p>',
    ours: '<p>the last tra</p>',
    theirs: '<p>the last t</p>',
    merged: '<p>the last tra</p>',
  },
  {
    name: 'knows an earlier state of a line that somebody is typing',
    base: '<p>until t</p>',
    ours: '<p>until the last t</p>',
    theirs: '<p>until the las</p>',
    merged: '<p>until the last t</p>',
  },
  {
    name: 'leaves out the last words that one person deletes while another types behind them',
    base: '<p>call Ada today at noon</p>',
    ours: '<p>call Ada</p>',
    theirs: '<p>call Ada today at noon please</p>',
    merged: '<p>call Ada please</p>',
  },
  {
    name: 'counts the new title of a linked page as no change of the line',
    base: '<p>see <inline-document-link id="p" title="Old"></inline-document-link></p>',
    ours: '<p>see <inline-document-link id="p" title="New: 1"></inline-document-link> soon</p>',
    theirs: '<p>so see <inline-document-link id="p" title="New 1"></inline-document-link></p>',
    merged: '<p>so see <inline-document-link id="p" title="New: 1"></inline-document-link> soon</p>',
  },
  {
    name: 'keeps a line that another person has in a longer one',
    base: '<p>milk</p>',
    ours: '<p>milk</p><p>bread</p>',
    theirs: '<p>milk</p><p>bread rolls</p>',
    merged: '<p>milk</p><p>bread</p><p>bread rolls</p>',
  },
  {
    name: 'knows a line in which somebody has typed on a word and written much more',
    base: '<p>call Ada tod</p>',
    ours: '<p>please call our friend Ada today at noon</p><p>five</p>',
    theirs: '<p>call Ada tod again</p>',
    merged: '<p>please call our friend Ada today at noon again</p><p>five</p>',
  },
  {
    name: 'knows a line in whose last word somebody was still typing',
    base: '<p>one tw</p>',
    ours: '<p>one tw here</p>',
    theirs: '<p>one two and three and four</p><p>five</p>',
    merged: '<p>one two and three and four here</p><p>five</p>',
  },
  {
    name: 'knows a line into which somebody has written more than it held',
    base: '<p>call Ada</p>',
    ours: '<p>call our friend Ada today at noon</p><p>five</p>',
    theirs: '<p>call Ada again</p>',
    merged: '<p>call our friend Ada today at noon again</p><p>five</p>',
  },
  {
    name: 'keeps a changed block that the other side deleted',
    base: '<p>one</p><p>two</p>',
    ours: '<p>one</p><p>two typed</p>',
    theirs: '<p>one</p>',
    merged: '<p>one</p><p>two typed</p>',
  },
  {
    name: 'a task that was moved here and ticked there stands once',
    base: `<ul>${task('a', false, 'milk')}${task('b', false, 'tea')}</ul><p>x</p><ul>${task('c', false, 'jam')}</ul>`,
    ours: `<ul>${task('b', false, 'tea')}</ul><p>x</p><ul>${task('c', false, 'jam')}${task('a', false, 'milk')}</ul>`,
    theirs: `<ul>${task('a', true, 'milk')}${task('b', false, 'tea')}</ul><p>x</p><ul>${task('c', false, 'jam')}</ul>`,
    merged: `<ul>${task('b', false, 'tea')}</ul><p>x</p><ul>${task('c', false, 'jam')}${task('a', true, 'milk')}</ul>`,
  },
  {
    name: 'a line that became a task here has what was written on there',
    base: '<p>one</p><p>milk</p>',
    ours: `<p>one</p><ul>${task('a', false, 'milk')}</ul>`,
    theirs: '<p>one</p><p>milk and eggs</p>',
    merged: `<p>one</p><ul>${task('a', false, 'milk and eggs')}</ul>`,
  },
  {
    name: 'a line that became a task on both sides is done when either has ticked it',
    base: '<p>milk</p>',
    ours: `<ul>${task('a', false, 'milk')}</ul>`,
    theirs: `<ul>${task('b', true, 'milk')}</ul>`,
    merged: `<ul>${task('a', true, 'milk')}</ul>`,
  },
  {
    name: 'an item that was indented here has what was written on there',
    base: '<ul><li><p>one</p></li><li><p>two</p></li></ul>',
    ours: '<ul><li><p>one</p><ul><li><p>two</p></li></ul></li></ul>',
    theirs: '<ul><li><p>one</p></li><li><p>two typed</p></li></ul>',
    merged: '<ul><li><p>one</p><ul><li><p>two typed</p></li></ul></li></ul>',
  },
  {
    name: 'a line that was moved here has what was written on there',
    base: '<p>one</p><p>two</p><p>three</p>',
    ours: '<p>two</p><p>three</p><p>one</p>',
    theirs: '<p>one typed</p><p>two</p><p>three</p>',
    merged: '<p>two</p><p>three</p><p>one typed</p>',
  },
  {
    name: 'so has one that was moved there while it was written on here',
    base: '<p>one</p><p>two</p><p>three</p>',
    ours: '<p>one</p><p>two typed</p><p>three</p>',
    theirs: '<p>one</p><p>three</p><p>two</p>',
    merged: '<p>one</p><p>three</p><p>two typed</p>',
  },
  {
    name: 'a task that was moved to the place of an empty item here and ticked there is done',
    base: `<ul>${task('a', false, 'milk')}${task('b', false, 'tea')}<li><p></p></li></ul>`,
    ours: `<ul>${task('b', false, 'tea')}${task('a', false, 'milk')}</ul>`,
    theirs: `<ul>${task('a', true, 'milk')}${task('b', false, 'tea')}<li><p></p></li></ul>`,
    merged: `<ul>${task('b', false, 'tea')}${task('a', true, 'milk')}</ul>`,
  },
  {
    name: 'so is an empty one that was ticked here while another line was made and the task written there',
    base: `<p>one</p><ul>${task('a', false, '')}</ul>`,
    ours: `<p>one typed</p><ul>${task('a', true, '')}</ul>`,
    theirs: `<p>one</p><p></p><ul>${task('a', false, 'milk')}</ul>`,
    merged: `<p>one typed</p><p></p><ul>${task('a', true, 'milk')}</ul>`,
  },
  {
    name: 'a task that was moved with those below it here has there what was added below it',
    base: `<ul>${task('a', false, 'tea')}${task('b', false, 'Pack').replace('</li>', `<ul>${task('c', false, 'map')}</ul></li>`)}</ul><p>x</p>`,
    ours: `<p>x</p><ul>${task('b', true, 'Pack').replace('</li>', `<ul>${task('c', false, 'map')}</ul></li>`)}${task('a', false, 'tea')}</ul>`,
    theirs: `<ul>${task('a', false, 'tea')}${task('b', false, 'Pack').replace('</li>', `<ul>${task('c', false, 'map')}${task('d', false, 'tent')}</ul></li>`)}</ul><p>x</p>`,
    merged: `<p>x</p><ul>${task('b', true, 'Pack').replace('</li>', `<ul>${task('c', false, 'map')}${task('d', false, 'tent')}</ul></li>`)}${task('a', false, 'tea')}</ul>`,
  },
  {
    name: 'a line that both have moved, or given another form, stands there once',
    base: '<p>one</p><p>two</p><p>three</p><p>four</p>',
    ours: '<p>two</p><p>three</p><p>one</p><h2>four</h2>',
    theirs: '<p>two</p><p>one</p><p>three</p><h3>four</h3>',
    merged: '<p>two</p><p>three</p><p>one</p><h2>four</h2>',
  },
  {
    name: 'a line that was only moved here goes when it is removed there',
    base: '<p>one</p><p>two</p><p>three</p>',
    ours: '<p>two</p><p>three</p><p>one</p>',
    theirs: '<p>two</p><p>three</p>',
    merged: '<p>two</p><p>three</p>',
  },
  {
    name: 'a task that was ticked here and dated there has both',
    base: `<ul>${task('a', false, 'milk')}</ul>`,
    ours: `<ul>${task('a', true, 'milk')}</ul>`,
    theirs: `<ul>${task('a', false, 'milk', 'date:1')}</ul>`,
    merged: `<ul>${task('a', true, 'milk', 'date:1')}</ul>`,
  },
  {
    name: 'a new task that both have got from elsewhere stands there once, with its tick and what was written on',
    base: '<p>one</p>',
    ours: `<p>one</p><ul>${task('a', true, 'milk')}</ul>`,
    theirs: `<p>one</p><p>two</p><ul>${task('a', false, 'milk and eggs')}</ul>`,
    merged: `<p>one</p><p>two</p><ul>${task('a', true, 'milk and eggs')}</ul>`,
  },
  {
    name: 'does not take a number for a part of another',
    base: '<p>pay 5 now</p>',
    ours: '<p>pay 100 now</p>',
    theirs: '<p>pay 2100 now</p>',
    merged: '<p>pay 100 2100 now</p>',
  },
  {
    name: 'nests marks that overlap',
    base: '<p>a b c</p>',
    ours: '<p><strong>a b</strong> c</p>',
    theirs: '<p>a <em>b c</em></p>',
    merged: '<p><strong>a <em>b</em></strong><em> c</em></p>',
  },
  {
    name: 'takes a picture of which two devices have made a record each from one file for the same',
    base: '<p>one</p>',
    ours: '<p>one</p><image-component id="e9f8107d-e58d-4f81" alt="sun"></image-component>',
    theirs: '<p>one</p><image-component id="01a2bd9c-329b-7a40" alt="sun"></image-component><p>two</p>',
    merged: '<p>one</p><image-component id="e9f8107d-e58d-4f81" alt="sun"></image-component><p>two</p>',
  },
  {
    name: 'takes the address of a picture that the other side has for that picture',
    base: '<p>one</p>',
    ours: '<p>one</p><img src="sun.png" alt="sun"><p></p><p></p><img src="sea.png" alt="sea"><p></p>',
    theirs: '<p>one</p><image-component id="e9f8107d-e58d-4f81" alt="sun"></image-component>',
    merged:
      '<p>one</p><image-component id="e9f8107d-e58d-4f81" alt="sun"></image-component><p></p><p></p><img src="sea.png" alt="sea"><p></p>',
  },
  {
    name: 'also where the other side has it at another place',
    base: '<p>one</p>',
    ours: '<p>one</p><image-component id="01a2bd9c-329b-7a40" alt="sun"></image-component><p>two</p>',
    theirs: '<p>one</p><p>three</p><image-component id="01a2bd9c-329b-7a41" alt="sun"></image-component>',
    merged: '<p>one</p><p>three</p><image-component id="01a2bd9c-329b-7a40" alt="sun"></image-component><p>two</p>',
  },
  {
    name: 'shows a picture once that one side has moved and the other has changed',
    base: '<image-component id="a" alt="sun"></image-component><p>one</p><p>two</p>',
    ours: '<p>one</p><p>two</p><image-component id="a" alt="sun"></image-component>',
    theirs: '<image-component id="a" alt="noon"></image-component><p>one</p><p>two</p>',
    merged: '<p>one</p><p>two</p><image-component id="a" alt="noon"></image-component>',
  },
  {
    name: 'keeps two pictures that two people have put at one place',
    base: '<p>one</p>',
    ours: '<p>one</p><image-component id="e9f8107d-e58d-4f81" alt="sun"></image-component>',
    theirs: '<p>one</p><image-component id="01a2bd9c-329b-4a40" alt="sun"></image-component>',
    merged:
      '<p>one</p><image-component id="e9f8107d-e58d-4f81" alt="sun"></image-component><image-component id="01a2bd9c-329b-4a40" alt="sun"></image-component>',
  },
  {
    name: 'keeps a diagram twice that both changed',
    base: '<mermaid-component expression="a"></mermaid-component>',
    ours: '<mermaid-component expression="b"></mermaid-component>',
    theirs: '<mermaid-component expression="c"></mermaid-component>',
    merged:
      '<mermaid-component expression="b"></mermaid-component><mermaid-component expression="c"></mermaid-component>',
  },
])('$name', ({ base, ours, theirs, merged }) => {
  // The whole string is compared, so a lost empty paragraph, another order of attributes or a list
  // split in two fails as well. No options are given: new lines that are no tasks then count as
  // written by two people, which is why "bread" and "bread rolls" both stay.
  expect(mergeContent(base, ours, theirs)).toBe(merged)
})

// All cases start from the lines graph, A and B. Changes of different lines are joined within one
// diagram, and lines that both add at one place stand there one after the other, ours first: C,
// then D. `merged: null` stands for changes that cannot be joined, as when A becomes A-->X here
// and A-->Y there.
test.each([
  {
    name: 'two lines',
    ours: ['graph', 'A-->X', 'B'],
    theirs: ['graph', 'A', 'B-->Y'],
    merged: ['graph', 'A-->X', 'B-->Y'],
  },
  {
    name: 'new lines at the end',
    ours: ['graph', 'A', 'B', 'C'],
    theirs: ['graph', 'A', 'B', 'D'],
    merged: ['graph', 'A', 'B', 'C', 'D'],
  },
  {
    name: 'a new line and a removed one',
    ours: ['graph', 'N', 'A', 'B'],
    theirs: ['graph', 'A'],
    merged: ['graph', 'N', 'A'],
  },
  { name: 'one line', ours: ['graph', 'A-->X', 'B'], theirs: ['graph', 'A-->Y', 'B'], merged: null },
])('of a diagram in which both changed $name, what both drew stays', ({ ours, theirs, merged }) => {
  // Takes one diagram or two, since an expected page may have both versions. The paragraphs around
  // them are the same on all sides, so they also show that the result stays at its place between
  // them.
  const page = (...diagrams: string[]) => `<p>a</p>${diagrams.join('')}<p>b</p>`
  const [our, their] = [diagram(...ours), diagram(...theirs)]
  // Without a joined form mergeBlock answers both nodes, ours before theirs, so the expected page
  // has the two diagrams in that order.
  const joined = merged ? [diagram(...merged)] : [our, their]
  expect(mergeContent(page(diagram('graph', 'A', 'B')), page(our), page(their))).toBe(page(...joined))
})

// A removal counts only if the other side left the block as it was. Here ours has one more line
// than the base, so mergeBlocks finds that its HTML differs and doesn't take it out of the places.
// With an unchanged diagram the removal would win.
test('a diagram that one removed while the other drew in it comes back', () => {
  const [base, ours] = [diagram('graph', 'A'), diagram('graph', 'A', 'B')]
  expect(mergeContent(`<p>a</p>${base}`, `<p>a</p>${ours}`, '<p>a</p>')).toBe(`<p>a</p>${ours}`)
})

// In the first case the new lines are note12 and two here, three and note12b there. joinRuns looks
// for note12 among theirs, passes three, and finds note12b, which says all of it: that gives
// three, note12b. Nothing of theirs is left for two, which follows. In the second case the note
// stands before "one" here and after it there, and it is kept only at our place.
test.each([
  {
    name: 'one has gone on with it',
    ours: 'one|note12|two',
    theirs: 'one|three|note12b',
    merged: 'one|three|note12b|two',
  },
  { name: 'it has two places', ours: 'note|one|two', theirs: 'one|three|note', merged: 'note|one|two|three' },
])('a new line that both sides have got from elsewhere stands there once: $name', ({ ours, theirs, merged }) => {
  // The bar only separates paragraphs: `one|two` becomes two of them. The base is "one" alone, so
  // every other line is new to the merge, on whichever side it stands.
  const page = (lines: string) => `<p>${lines.replaceAll('|', '</p><p>')}</p>`
  // The option is what this test is about. Without it joinInsertions compares new lines that are
  // no tasks only as pictures, and note12 and note12b would both stay.
  expect(mergeContent(page('one'), page(ours), page(theirs), { haveSameLines: true })).toBe(page(merged))
})

// Unlike a tick, a date has no value that wins. The former start is empty and the two new ones
// differ, so mergeAttributes answers null, mergeElement does too, and mergeBlock keeps both
// versions of the task.
test('a task that got two different dates is two tasks', () => {
  const dated = (start: string) => `<ul>${task('a', false, 'milk', start)}</ul>`
  const merged = mergeContent(dated(''), dated('date:1'), dated('date:2'))
  // Both dates must be there once each, ours first. The page is not compared as a whole, because
  // the id that one of the two tasks gets is not known beforehand.
  expect(merged.match(/date:\d/g)).toEqual(['date:1', 'date:2'])
  // Two tasks with one id could not be told apart later: findTasks and findUnique leave out a key
  // that occurs twice. The blank before `id` in the pattern keeps it from matching the end of a
  // longer name such as `data-id`.
  expect(new Set(merged.match(/ id="[^"]+"/g)).size).toBe(2)
})

// The rule behind all cases above, tried on edits that nobody thought of: a word that a side
// added, and that still stands in its text, must stand in the merged text too. Words of the base
// may go, since either side may remove them.
test('no word that either side wrote is ever lost', () => {
  // A fixed start makes each run draw the same numbers, so a failing round fails again when the
  // test is repeated. Another number of draws anywhere below changes all rounds after it.
  let seed = 1
  // Answers a whole number from 0 up to, but not including, `limit`, which must be at least 1. The
  // mask keeps the seed from being negative, and the shift drops its lowest eight bits. The first
  // call turns 1 into 1103527590, the shift makes 4310654 of that, and with a limit of 5 the
  // answer is 4.
  const random = (limit: number) => ((seed = (seed * 1103515245 + 12345) & 0x7fffffff) >> 8) % limit
  const change = (lines: string[][], sign: string) => {
    // Each line is copied too, not just the outer list, because `line.splice` below changes a line
    // in place. Otherwise the edits of one side would get into `base`, and so into the other side
    // and all later rounds.
    const changed = lines.map(line => [...line])
    for (let count = 0; count < 4; count++) {
      // Drawn anew for each edit, as the number of lines may have grown. It never shrinks, since
      // every act puts in at least as many lines as it takes out, so the limit is never 0.
      const at = random(changed.length)
      const line = changed[at]!
      // One more than the length, so that a word can also go behind the last one. For an empty
      // line the limit is 1 and the place 0.
      const place = random(line.length + 1)
      const act = random(5)
      // Act 0 writes a new line, in place of the drawn one or before it. Act 1 splits the line: a
      // b c at place 1 becomes a and b c, and at place 0 an empty line comes before it. The other
      // three acts write a word and take out up to two: a b c at place 1 with two taken out
      // becomes a o0.
      if (act === 0) changed.splice(at, random(2), [`${sign}${count}`])
      else if (act === 1) changed.splice(at, 1, line.slice(0, place), line.slice(place))
      else line.splice(place, random(3), `${sign}${count}`)
    }
    return changed
  }
  const write = (lines: string[][]) => lines.map(line => `<p>${line.join(' ')}</p>`).join('')
  // Empty lines and the repeated "a" are there on purpose for the matching, which cannot tell such
  // lines apart by their text alone. No word of the base has a digit, so none is taken for a new
  // one below.
  const base = [['a', 'b', 'c'], [], ['a', 'd'], [], ['e']]
  for (let round = 0; round < 1000; round++) {
    // The signs o and t keep the new words of the two sides apart, so a word of one can't stand in
    // for a lost word of the other.
    const [ours, theirs] = [write(change(base, 'o')), write(change(base, 't'))]
    // Splitting at blanks and angle brackets leaves whole words, so o1 and t2 run together as o1t2
    // would count as neither.
    const merged = mergeContent(write(base), ours, theirs).split(/[ <>]/)
    // The words are read from the finished texts, not from the list of edits, because a later edit
    // may have removed an earlier word. The last edit always leaves its own, so the match is never
    // null. One digit is enough for the pattern while there are at most ten edits. Order and
    // repetition are not checked, and the second argument shows both texts when a round fails.
    expect(merged, `${ours} ${theirs}`).toEqual(expect.arrayContaining(`${ours}${theirs}`.match(/[ot]\d/g)!))
  }
})
