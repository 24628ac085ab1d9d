/** In most texts, blanks and line breaks are joined to one blank. Some keep their lines, and some their blanks too. */
export type Spacing = 'joined' | 'lines' | 'kept'

/** What surrounds a text: the elements that mark it, from the outside in, and the kind of line in which it stands. */
export interface Around {
  marks: readonly Element[]
  spacing: Spacing
  line: 'p' | `h${number}`
}

/** Reads what an element shows, or only some of its nodes. */
export type ReadShown = (parent: Element, around: Around, nodes?: Iterable<Node>) => Element[]

/** Collects the lines and blocks that stand below each other, as a browser shows them. */
export class ShownLines {
  readonly blocks: Element[] = []
  private line: Element | null = null
  private isEmpty = true
  /** Whether there is a blank that is only seen if something follows in its line. */
  private hasBlank = false
  /** A picture stood in the line and has become a block. `<br>` behind it only ends that line. */
  private isBehindPicture = false
  /** The marks of what stands last in the line. */
  private marks: readonly Element[] = []
  /** The elements of the given page that the marks of the line were copied from. */
  private readonly sources = new WeakMap<Node, Element>()

  /** Elements are made in the document that was read, which loads no pictures and runs nothing. */
  constructor(private readonly page: Document) {}

  addText(text: string, around: Around): void {
    const lines = around.spacing === 'joined' ? [text] : text.split(/\r\n?|\n/)
    lines.forEach((line, at) => {
      if (at > 0) this.breakLine(around)
      if (around.spacing === 'kept') this.addWords(line, around)
      else this.addJoined(line.replace(/[ \t\r\n\f]+/g, ' '), around)
    })
  }

  /** Adds a blank that was written as an element. It makes a line of its own where nothing else stands in it. */
  addDrawnBlank(around: Around): void {
    if (this.line) this.hasBlank = true
    else this.line = this.page.createElement(around.line)
  }

  /** Adds what stands within the line and is no text, such as a formula. */
  addInline(element: Element, around: Around): void {
    this.place(element, around)
    this.isEmpty = false
  }

  addBlock(...blocks: Element[]): void {
    this.endLine()
    this.blocks.push(...blocks)
  }

  addPicture(picture: Element): void {
    this.addBlock(picture)
    this.isBehindPicture = true
  }

  /** Ends the line as `<br>` does: where nothing stands before it, there is an empty line. */
  breakLine(around: Around): void {
    if (!this.isBehindPicture) this.line ??= this.page.createElement(around.line)
    this.endLine()
  }

  endLine(): void {
    const { line, isEmpty } = this
    this.line = null
    this.hasBlank = false
    this.marks = []
    this.isEmpty = true
    this.isBehindPicture = false
    if (!line) return
    trimEnd(line)
    this.blocks.push(isEmpty ? this.page.createElement('p') : line)
  }

  private addJoined(text: string, around: Around): void {
    const words = text.replace(/^ | $/g, '')
    if (this.line?.hasChildNodes() && text.startsWith(' ')) this.hasBlank = true
    if (!words) return
    this.addWords(words, around)
    if (text.endsWith(' ')) this.hasBlank = true
  }

  private addWords(words: string, around: Around): void {
    if (!words) return
    this.place(words, around)
    if (words.trim()) this.isEmpty = false
  }

  /** A blank between two words has the marks that both have. */
  private place(part: Element | string, { marks, line }: Around): void {
    this.line ??= this.page.createElement(line)
    const common = marks.findIndex((mark, at) => mark !== this.marks[at])
    if (this.hasBlank) this.placeFor(common < 0 ? marks : marks.slice(0, common)).append(' ')
    this.placeFor(marks).append(part)
    this.hasBlank = false
    this.marks = marks
  }

  private placeFor(marks: readonly Element[]): Element {
    let place = this.line!
    for (const mark of marks) {
      const last = place.lastChild
      if (last && this.sources.get(last) === mark) place = last as Element
      else {
        const copy = mark.cloneNode() as Element
        this.sources.set(copy, mark)
        place.append(copy)
        place = copy
      }
    }
    return place
  }
}

function trimEnd(line: Element): void {
  let last: Node | null = line
  while (last?.lastChild) last = last.lastChild
  if (last?.nodeType === Node.TEXT_NODE) last.nodeValue = last.nodeValue!.trimEnd()
}
