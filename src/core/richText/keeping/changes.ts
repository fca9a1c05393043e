import type { Editor } from '@tiptap/core'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { ReplaceStep, Transform } from '@tiptap/pm/transform'
import type { RichDocument } from '#lib/richText/document.ts'
import { align, anchors } from './align.ts'

/** Something that differs between two texts, told by its place in the first. */
export type Change = Replaced | Restyled

interface Replaced {
  from: number
  to: number
  content: Fragment
  /** Letters of one line, and not whole blocks. */
  isInLine: boolean
}

/** A block of another kind, or with other attributes, around the same content. */
interface Restyled {
  from: number
  to: number
  as: Node
}

export const isReplaced = (change: Change): change is Replaced => 'content' in change

/**
 * What turns one text into another, down to single letters: whoever writes in the same paragraph
 * meanwhile keeps their place and words.
 */
export function changesBetween(before: Node, after: Node): Change[] {
  const changes: Change[] = []
  compareInside(before, after, 0, changes)
  try {
    if (applyChanges(new Transform(before), changes).doc.eq(after)) return changes
  } catch {
    // A table that would have lost its only row in between, for example.
  }
  return [{ from: 0, to: before.content.size, content: after.content, isInLine: false }]
}

/** Makes the changes, the last first, so that the places of the others stay right. */
export function applyChanges<T extends Transform>(transform: T, changes: readonly Change[]): T {
  for (const change of changes.toReversed()) {
    if (isReplaced(change)) {
      transform.step(new ReplaceStep(change.from, change.to, new Slice(change.content, 0, 0)))
      continue
    }
    const { from, as } = change
    const node = transform.doc.nodeAt(from)
    if (node?.type !== as.type) {
      transform.setNodeMarkup(from, as.type, as.attrs, as.marks)
      continue
    }
    for (const [name, value] of Object.entries(as.attrs)) {
      if (!isSame(node.attrs[name], value)) transform.setNodeAttribute(from, name, value)
    }
  }
  return transform
}

/** Gives an open text another content. Who writes in it meanwhile keeps their place where it stays alike. */
export function changeTo({ state, schema, view }: Editor, document: RichDocument): void {
  view.dispatch(applyChanges(state.tr, changesBetween(state.doc, schema.nodeFromJSON(document))))
}

const isSame = (a: unknown, b: unknown) => a === b || JSON.stringify(a) === JSON.stringify(b)

function compareInside(a: Node, b: Node, start: number, changes: Change[]): void {
  if (a.content.eq(b.content)) return
  if (a.inlineContent && b.inlineContent) compareLines(a, b, start, changes)
  else compareBlocks(a, b, start, changes)
}

function compareBlocks(a: Node, b: Node, start: number, changes: Change[]): void {
  let place = start
  const starts = [start, ...a.content.content.map((child) => (place += child.nodeSize))]

  let [nextA, nextB] = [0, 0]
  /** Takes over what stands before a pair on either side. */
  const replaceUpTo = (endA: number, endB: number) => {
    let content = Fragment.from(b.content.content.slice(nextB, endB))
    if (nextA === endA && content.size > 0) {
      changes.push({ from: starts[nextA]!, to: starts[nextA]!, content, isInLine: false })
    }
    // Each block by itself: one that someone is writing in stays when the others go.
    for (; nextA < endA; nextA++) {
      changes.push({ from: starts[nextA]!, to: starts[nextA + 1]!, content, isInLine: false })
      content = Fragment.empty
    }
    nextB = endB
  }
  for (const [atA, atB] of pairBlocks(a, b)) {
    replaceUpTo(atA, atB)
    const from = starts[nextA++]!
    const [one, other] = [a.child(atA), b.child(atB)]
    nextB++
    if (!one.sameMarkup(other)) changes.push({ from, to: from + one.nodeSize, as: other })
    compareInside(one, other, from + 1, changes)
  }
  replaceUpTo(a.childCount, b.childCount)
}

function pairBlocks(a: Node, b: Node): [number, number][] {
  const keysOf = (node: Node) => node.content.content.map((child) => JSON.stringify(child.toJSON()))
  const fixed = anchors(keysOf(a), keysOf(b))
  const pairs: [number, number][] = []
  let [fromA, fromB] = [0, 0]
  for (const [toA, toB] of [...fixed, [a.childCount, b.childCount] as const]) {
    const like = (i: number, j: number) => likeness(a.child(fromA + i), b.child(fromB + j))
    for (const [i, j] of align(toA - fromA, toB - fromB, like)) pairs.push([fromA + i, fromB + j])
    if (toA < a.childCount) pairs.push([toA, toB])
    fromA = toA + 1
    fromB = toB + 1
  }
  return pairs
}

/** How much two blocks look like one that was edited: from 0 for not at all. */
function likeness(a: Node, b: Node): number {
  const isPlain = (node: Node) => node.isTextblock && !node.type.spec.code
  if (a.type !== b.type && !(isPlain(a) && isPlain(b))) return 0
  if (a.isLeaf || a.marks.length + b.marks.length > 0) return a.eq(b) ? 2 : 0
  const [one, other] = [a.textContent, b.textContent]
  const shorter = Math.min(one.length, other.length)
  if (shorter === 0) return a.type === b.type ? 0.5 : 0
  let shared = 0
  while (shared < shorter && one[shared] === other[shared]) shared++
  for (let end = 1; shared < shorter && one.at(-end) === other.at(-end); end++) shared++
  const part = shared / shorter
  return part < 0.3 ? 0 : part + (a.type === b.type ? 1 : 0)
}

interface Letter {
  key: string
  size: number
}

function lettersOf(line: Node): Letter[] {
  const letters: Letter[] = []
  line.forEach((child) => {
    if (!child.isText) {
      letters.push({ key: JSON.stringify(child.toJSON()), size: child.nodeSize })
      return
    }
    const marks = JSON.stringify(child.marks)
    for (const letter of child.text ?? '') {
      letters.push({ key: letter + marks, size: letter.length })
    }
  })
  return letters
}

function compareLines(a: Node, b: Node, start: number, changes: Change[]): void {
  const [one, other] = [lettersOf(a), lettersOf(b)]
  const shorter = Math.min(one.length, other.length)
  let head = 0
  while (head < shorter && one[head]!.key === other[head]!.key) head++
  let tail = 0
  while (tail < shorter - head && one.at(-1 - tail)!.key === other.at(-1 - tail)!.key) tail++

  const placesOf = (letters: Letter[]) => {
    let place = 0
    return [0, ...letters.map(({ size }) => (place += size))]
  }
  const [placesA, placesB] = [placesOf(one), placesOf(other)]
  let [nextA, nextB] = [head, head]
  const replaceUpTo = (endA: number, endB: number) => {
    if (nextA < endA || nextB < endB) {
      const content = b.content.cut(placesB[nextB]!, placesB[endB]!)
      const [from, to] = [start + placesA[nextA]!, start + placesA[endA]!]
      changes.push({ from, to, content, isInLine: true })
    }
    nextA = endA + 1
    nextB = endB + 1
  }
  const [endA, endB] = [one.length - tail, other.length - tail]
  const isSameLetter = (i: number, j: number) =>
    one[head + i]!.key === other[head + j]!.key ? 1 : 0
  for (const [i, j] of align(endA - head, endB - head, isSameLetter)) {
    replaceUpTo(head + i, head + j)
  }
  replaceUpTo(endA, endB)
}
