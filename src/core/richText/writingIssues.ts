import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { docText } from '#lib/richText/docText.ts'
import type { RichDocument } from '#lib/richText/document.ts'
import './writingIssues.css'

/** What a checker found in the plain text of a document, as `docText` gives it. */
export interface WritingIssue {
  id: string
  /** Its category, such as "grammar". */
  type: string
  original: string
  startIndex: number
  endIndex: number
}

interface Range {
  from: number
  to: number
}

interface Marked {
  marks: DecorationSet
  places: ReadonlyMap<string, Range & { words: string }>
  onInvalidated?: (ids: string[]) => void
}

type Shown = Pick<Marked, 'onInvalidated'> & { issues: readonly WritingIssue[] }

const key = new PluginKey<Marked>('writingIssues')
const nothing: Marked = { marks: DecorationSet.empty, places: new Map() }
/** How far from its old place a passage is looked for first. */
const near = 100

/** Where an issue stands in the text today. */
function locate(text: string, { original, startIndex, endIndex }: WritingIssue) {
  if (!original) return -1
  if (startIndex >= 0 && endIndex <= text.length && text.slice(startIndex, endIndex) === original) {
    return startIndex
  }
  const start = Math.max(0, startIndex - near)
  const found = text.slice(start, Math.max(0, endIndex + near)).indexOf(original)
  return found >= 0 ? start + found : text.indexOf(original)
}

function mark(doc: Node, { issues, onInvalidated }: Shown): Marked {
  if (issues.length === 0) return nothing
  const { text, positionAt } = docText(doc.toJSON() as RichDocument)
  const places = new Map<string, Range & { words: string }>()
  const marks = issues.flatMap((issue) => {
    const { id, type, original } = issue
    const start = locate(text, issue)
    if (start < 0) return []
    const from = positionAt(start)
    const to = positionAt(start + original.length - 1) + 1
    places.set(id, { from, to, words: wordsIn(doc, { from, to }) })
    return Decoration.inline(from, to, {
      class: `proselo-issue proselo-issue-${type}`,
      'data-issue-id': id,
      'data-issue-type': type,
    })
  })
  return { marks: DecorationSet.create(doc, marks), places, onInvalidated }
}

const wordsIn = (doc: Node, { from, to }: Range) => doc.textBetween(from, to, '\n', '\ufffc')

/** Whether a letter was joined to either end, which makes another word of it. */
function hasGrown(doc: Node, { from, to }: Range): boolean {
  const around = (a: number, b: number) =>
    a >= 0 && b <= doc.content.size ? wordsIn(doc, { from: a, to: b }) : ''
  return (
    /^[\p{L}\p{N}]{2}/u.test(around(from - 1, from + 1)) ||
    /^[\p{L}\p{N}]{2}/u.test(around(to - 1, to + 1))
  )
}

function changedIn({ mapping }: Transaction): Range {
  let from = Number.POSITIVE_INFINITY
  let to = 0
  mapping.maps.forEach((map, i) => {
    const after = mapping.slice(i + 1)
    map.forEach((_a, _b, start, end) => {
      from = Math.min(from, after.map(start, -1))
      to = Math.max(to, after.map(end, 1))
    })
  })
  return { from, to }
}

function follow(transaction: Transaction, before: Marked): Marked {
  const { doc, mapping } = transaction
  const changed = changedIn(transaction)
  const touched: string[] = []
  const places = new Map<string, Range & { words: string }>()
  for (const [id, { words, ...old }] of before.places) {
    const from = mapping.map(old.from, 1)
    const to = Math.max(from, mapping.map(old.to, -1))
    const isBeside = changed.from <= to && changed.to >= from
    const place = { from, to }
    if (isBeside && (wordsIn(doc, place) !== words || hasGrown(doc, place))) touched.push(id)
    else places.set(id, { ...place, words })
  }
  const { onInvalidated } = before
  // The host may answer with another list, which must not begin within this change.
  if (touched.length > 0 && onInvalidated) queueMicrotask(() => onInvalidated(touched))
  return { ...before, places, marks: before.marks.map(mapping, doc) }
}

/** Highlights what the writing checker found, and tells which findings an edit has touched. */
export const writingIssuesPlugin = (
  issues: readonly WritingIssue[] = [],
  onInvalidated?: (ids: string[]) => void,
) =>
  new Plugin<Marked>({
    key,
    state: {
      init: (_, { doc }) => mark(doc, { issues, onInvalidated }),
      apply(transaction, before) {
        const shown = transaction.getMeta(key) as Shown | undefined
        if (shown) return mark(transaction.doc, shown)
        return transaction.docChanged && before !== nothing ? follow(transaction, before) : before
      },
    },
    props: { decorations: (state) => key.getState(state)?.marks },
  })

export const WritingIssues = Extension.create({
  name: 'writingIssues',
  addProseMirrorPlugins: () => [writingIssuesPlugin()],
})

/** Shows these findings in place of those before; an empty list shows none. */
export function showWritingIssues(
  { state, view }: Editor,
  issues: readonly WritingIssue[],
  onInvalidated?: (ids: string[]) => void,
): void {
  view.dispatch(state.tr.setMeta(key, { issues, onInvalidated } satisfies Shown))
}

/** Where a finding stands now; nothing once an edit has touched it, or when the text doesn't hold it. */
export const placeOfIssue = ({ state }: Editor, id: string): Range | undefined =>
  key.getState(state)?.places.get(id)
