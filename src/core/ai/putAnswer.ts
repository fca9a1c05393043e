import type { Editor } from '@tiptap/core'
import { Fragment, type Node as TextNode } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { diffLines } from '#lib/compare/lines.ts'
import type { RichNode } from '#lib/richText/document.ts'
import { toast } from '../ui/toast.tsx'
import { isAsItWas, type Passage, type PassageKit, type Place, withKept } from './passage.ts'

/** Beyond so many words in a paragraph, comparing them would stall the page. */
const mostWords = 2000

/** Puts an answer below the block in which a position lies. */
export function insertBelow(editor: Editor, position: number, content: RichNode[]): void {
  const place = editor.state.doc.resolve(Math.min(position, editor.state.doc.content.size))
  editor
    .chain()
    .insertContentAt(place.depth > 0 ? place.after(1) : place.pos, content)
    .focus()
    .scrollIntoView()
    .run()
}

/**
 * Puts a model's answer in the place of a passage. Where it has the same paragraphs, only the words change that
 * are other ones: everything else keeps its look, and fields and pictures stay themselves. An answer of another
 * form takes the whole place, and what it left out of these follows it. False when somebody has written in the
 * passage meanwhile, which stays.
 */
export function putAnswer(
  editor: Editor,
  place: Place,
  passage: Passage,
  answer: string,
  kit: PassageKit,
): boolean {
  if (!isAsItWas(editor, place, passage)) {
    toast.error('This passage has changed meanwhile', {
      description: 'Insert the answer below it instead.',
    })
    return false
  }
  const { tr } = editor.state
  if (!changeWords(editor, tr, place, passage, answer, kit)) {
    const content = answerContent(editor, passage, answer, kit, true)
    const [only] = content
    const { doc } = editor.state
    const isLine =
      content.length === 1 &&
      only?.type === 'paragraph' &&
      doc.resolve(place.from).sameParent(doc.resolve(place.to))
    const written = isLine ? (only.content ?? []) : content
    return editor.chain().focus().insertContentAt(place, written).run()
  }
  editor.view.dispatch(tr.scrollIntoView())
  return editor.commands.focus()
}

/** An answer as blocks. One that takes a passage's place brings along the things that it doesn't name. */
export function answerContent(
  editor: Editor,
  passage: Passage,
  answer: string,
  kit: PassageKit,
  isInstead = false,
): RichNode[] {
  const { content = [] } = withKept(editor, kit.read(answer), passage)
  if (!isInstead) return content
  const lost = [...passage.kept].flatMap(([name, node]) => (answer.includes(name) ? [] : [node]))
  const isInline = ({ type }: RichNode) => editor.schema.nodes[type]?.isInline
  const inLine = lost.filter(isInline)
  const last = content.at(-1)
  const line = inLine.flatMap((node) => [{ type: 'text', text: ' ' }, node])
  const ended =
    inLine.length === 0
      ? content
      : last?.type === 'paragraph'
        ? [...content.slice(0, -1), { ...last, content: [...(last.content ?? []), ...line] }]
        : [...content, { type: 'paragraph', content: line.slice(1) }]
  return [...ended, ...lost.filter((node) => !isInline(node))]
}

interface Line {
  /** Where it stands among the blocks. */
  path: string
  text: string
  node: RichNode
}

/** The lines of a text that say something, in their order. */
function linesOf(
  editor: Editor,
  node: RichNode,
  wordsOf: (node: RichNode) => string | undefined,
  path = '',
): Line[] {
  if (editor.schema.nodes[node.type]?.isTextblock) {
    const text = (node.content ?? []).map((part) => part.text ?? wordsOf(part) ?? '\n').join('')
    return [{ path, text, node }]
  }
  return (node.content ?? []).flatMap((child, at) =>
    linesOf(editor, child, wordsOf, `${path}/${at} ${child.type} ${child.attrs?.level ?? ''}`),
  )
}

const saysSomething = ({ text }: { text: string }) => text.trim() !== ''

function changeWords(
  editor: Editor,
  tr: Transaction,
  { from, to }: Place,
  passage: Passage,
  answer: string,
  kit: PassageKit,
): boolean {
  const { names, kept } = passage
  const isBlockName = ({ text }: Line) => {
    const node = kept.get(text.trim())
    return node !== undefined && editor.schema.nodes[node.type]?.isBlock === true
  }
  const read = (markdown: string) => {
    const lines = linesOf(editor, kit.read(markdown), (node) => kit.wordsOf?.(node)).filter(
      saysSomething,
    )
    const outline = lines.map((line) => (isBlockName(line) ? line.text.trim() : line.path))
    return { outline: outline.join('\n'), lines: lines.filter((line) => !isBlockName(line)) }
  }
  const asked = read(passage.text)
  const answered = read(answer)
  if (asked.outline !== answered.outline) return false

  const places: Place[] = []
  tr.doc.nodesBetween(from, to, (node, position) => {
    if (!node.isTextblock) return true
    const start = position + 1
    places.push({ from: Math.max(from, start), to: Math.min(to, start + node.content.size) })
    return false
  })
  const written = linesOf(editor, passage.document, (node) => names.get(node))
  if (written.length !== places.length) return false
  const lines = written.map((line, i) => ({ ...line, ...places[i]! })).filter(saysSomething)
  if (lines.length !== asked.lines.length) return false

  // From the end on, so that the places before stay as they are.
  for (let i = lines.length - 1; i >= 0; i--) {
    const [line, before, after] = [lines[i]!, asked.lines[i]!, answered.lines[i]!]
    const isReworded = before.text !== after.text
    const looks = [marksOf(before), marksOf(after)] as const
    if (!isReworded && JSON.stringify(looks[0]) === JSON.stringify(looks[1])) continue
    const isNewlyMarked = Object.entries(looks[1]).some(([type, n]) => n > (looks[0][type] ?? 0))
    const words = isReworded && !isNewlyMarked && differentWords(line, before, after, names)
    if (words) for (const word of words.reverse()) putWord(tr, word)
    else {
      const lineOf = { type: 'doc', content: [{ type: 'paragraph', content: after.node.content }] }
      const { content = [] } = withKept(editor, lineOf, passage).content?.[0] ?? {}
      const lost = (line.node.content ?? []).filter(
        (part) => kept.has(names.get(part) ?? '') && !after.text.includes(names.get(part)!),
      )
      const parts = [...content, ...lost].map((part) => editor.schema.nodeFromJSON(part))
      tr.replaceWith(line.from, line.to, Fragment.from(parts))
    }
  }
  return true
}

/** How many pieces of a line have each look. */
function marksOf({ node }: Line): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const { marks = [] } of node.content ?? []) {
    for (const { type } of marks) counts[type] = (counts[type] ?? 0) + 1
  }
  return Object.fromEntries(Object.entries(counts).sort())
}

const wordsIn = (text: string) =>
  text.match(/\{\{[^{}]*\}\}|\{[A-Za-z]+-\d+\}|\s+|[\p{L}\p{N}\p{M}_'’-]+|./gsu) ?? []
/** However it breaks its lines, a blank is a blank. */
const plain = (word: string) => (word.trim() ? word : ' ')

interface Word extends Place {
  text: string
}

/** Which words of a line change; nothing when that can't be told, or a thing would have to move. */
function differentWords(
  line: Line & Place,
  before: Line,
  after: Line,
  names: Passage['names'],
): Word[] | undefined {
  const held: { text: string; from: number; to: number; stays: boolean }[] = []
  let at = line.from
  for (const part of line.node.content ?? []) {
    const words = part.text ? wordsIn(part.text) : [names.get(part) ?? '']
    for (const text of words) {
      const size = part.text ? text.length : 1
      held.push({ text: plain(text), from: at, to: at + size, stays: !part.text })
      at += size
    }
  }
  const next = wordsIn(after.text).map(plain)
  if (held.length > mostWords || next.length > mostWords) return undefined
  const texts = held.map(({ text }) => text)
  // A sign that means something in Markdown never reached the model.
  if (before.text !== line.text) {
    let i = 0
    for (const { type } of diffLines(texts, wordsIn(before.text).map(plain))) {
      if (type === 'removed') held[i]!.stays = true
      if (type !== 'added') i += 1
    }
  }
  const known = new Set(names.values())
  const words: Word[] = []
  let open: Word | undefined
  const wordAt = (place: number): Word => {
    if (!open) {
      open = { from: place, to: place, text: '' }
      words.push(open)
    }
    return open
  }
  let i = 0
  for (const { type, text } of diffLines(texts, next)) {
    const here = held[i]
    if (type === 'added') {
      if (known.has(text)) continue
      // A variable that is new is no mere text.
      if (/^\{\{?.+\}$/.test(text)) return undefined
      wordAt(here?.from ?? line.to).text += text
      continue
    }
    i += 1
    if (type === 'same' || here!.stays) {
      open = undefined
      continue
    }
    wordAt(here!.from).to = here!.to
  }
  return words
}

/** A word looks like the one whose place it takes, or like those beside it. */
function putWord(tr: Transaction, { from, to, text }: Word): void {
  if (!text) {
    tr.delete(from, to)
    return
  }
  const old: TextNode | null = from < to ? tr.doc.nodeAt(from) : null
  const marks = old?.marks ?? tr.doc.resolve(from).marks()
  tr.replaceWith(from, to, tr.doc.type.schema.text(text, marks))
}
