import { type NodeType, Slice } from '@tiptap/pm/model'
import {
  insertPoint,
  ReplaceAroundStep,
  ReplaceStep,
  type Step,
  type Transform,
} from '@tiptap/pm/transform'
import { followMoves, mirror, movesIn } from './moves.ts'
import { around, hasWords, mapRanges, type Range, rangeOf, writtenSince } from './ranges.ts'
import { mapBlocks, type SparedBlock, wholeBlocks } from './sparedBlocks.ts'
import { type KnownStep, newId, type TypedStep } from './typedSteps.ts'

interface Rebased {
  /** The typed steps as they are now. */
  typed: TypedStep[]
  /** Whether each of them is still a single one. */
  isPlain: boolean
  /** Finds a place of the typed text again, such as the caret's. */
  placeOf: (position: number) => number
  /** Blocks that may have been deleted here, and are there again since somebody else writes in them. */
  spared: SparedBlock[]
}

/**
 * Puts what others stored below what was typed here, as if they had come first. Every letter keeps its
 * place among those it was typed between. Nothing that either side wrote is lost: where one deletes what
 * the other is writing in, it stays.
 */
export function rebase(
  change: Transform,
  all: readonly TypedStep[],
  theirs: readonly KnownStep[],
): Rebased {
  const typed = withoutUndone(all, new Set(theirs.map(({ id }) => id)))
  for (const { inverted } of typed.toReversed()) change.step(inverted)
  const undoneAt = new Map(typed.map(({ id }, i) => [id, typed.length - 1 - i]))
  const arrived = new Set<string>()
  const first = change.steps.length
  for (const { id, step } of theirs) {
    change.step(step)
    const undone = undoneAt.get(id)
    if (undone === undefined) continue
    // Stored before its answer was lost.
    arrived.add(id)
    mirror(change.mapping, undone, change.steps.length - 1)
  }
  followMoves(change, first)
  const end = change.steps.length
  const written = writtenSince(change, first, (i) => !arrived.has(theirs[i]!.id))
  /** Blocks that are there, whoever deleted them, with the step since which they stand at their place. */
  const blocks = theirs.flatMap(({ id, step }, i) =>
    step instanceof ReplaceStep && step.from === step.to && !arrived.has(id)
      ? [{ spared: wholeBlocks(step.slice, step.from), since: first + i + 1 }]
      : [],
  )

  const left: TypedStep[] = []
  const moves = movesIn(typed, arrived)
  for (const [from, to] of moves) {
    mirror(change.mapping, typed.length - 1 - to, typed.length - 1 - from)
  }
  /** What is on its way, by the step that puts it down again. */
  const moved = new Map<number, { slice: Slice; takenAt: number }>()
  /** Words put back so far: where they stood in the typed text, and where they stand now. */
  let own: { typed: Range; now: Range }[] = []
  let isPlain = typed.length === all.length
  for (const [i, { id, step, inverted }] of typed.entries()) {
    if (arrived.has(id)) continue
    const start = change.steps.length
    const undone = typed.length - 1 - i
    const goal = moves.get(i)
    if (!(step instanceof ReplaceStep)) {
      const mapped = step.map(change.mapping.slice(undone + 1))
      if (mapped && isAsNarrow(step, mapped)) attempt(change, mapped, undone)
    } else if (goal !== undefined) {
      const slice = takeOut(change, step, undone)
      if (slice) moved.set(goal, { slice, takenAt: start })
    } else if (step.from === step.to) {
      const order = own.flatMap(({ typed, now }) => (typed.to <= step.from ? [now] : []))
      const taken = moved.get(i)
      if (!taken && [...moves.values()].includes(i)) continue
      insert(change, step, undone, [first, end], order, taken?.slice)
      if (taken) mirror(change.mapping, taken.takenAt, start)
    } else {
      const deleted = wholeBlocks((inverted as ReplaceStep).slice, step.from)
      blocks.push({ spared: mapBlocks(deleted, change.mapping.slice(undone + 1)), since: start })
      replace(change, step, undone, mapRanges(written, change.mapping.slice(end)))
    }
    const made = change.steps.slice(start)
    isPlain &&= made.length === 1 && change.mapping.getMirror(undone) === start
    for (const [n, each] of made.entries()) {
      const inverted = each.invert(change.docs[start + n]!)
      left.push({ id: n === 0 ? id : newId(), step: each, inverted })
    }
    const since = change.mapping.slice(start)
    own = own.flatMap(({ typed, now }) => {
      const [before] = mapRanges([typed], step.getMap())
      const [after] = mapRanges([now], since)
      return before && after ? [{ typed: before, now: after }] : []
    })
    const last = made.at(-1)
    if (!(step instanceof ReplaceStep && last instanceof ReplaceStep) || !hasWords(last.slice))
      continue
    const added = { typed: rangeOf(step), now: rangeOf(last) }
    const before = own.find(
      ({ typed, now }) => typed.to === added.typed.from && now.to === added.now.from,
    )
    if (!before) own.push(added)
    else {
      before.typed.to = added.typed.to
      before.now.to = added.now.to
    }
  }
  const placeOf = (position: number) =>
    behind(
      change.mapping.map(position, -1),
      own.flatMap(({ typed, now }) => (typed.to <= position ? [now] : [])),
    )
  const spared = blocks.flatMap(({ spared, since }) =>
    mapBlocks(spared, change.mapping.slice(since)),
  )
  return { typed: left, isPlain, placeOf, spared }
}

const isSame = (one: Step, other: Step) =>
  one instanceof ReplaceStep &&
  other instanceof ReplaceStep &&
  one.from === other.from &&
  one.to === other.to &&
  one.slice.eq(other.slice)

/** What was deleted and brought back at once never went, whoever wrote in it meanwhile. */
function withoutUndone(all: readonly TypedStep[], stored: ReadonlySet<string>): TypedStep[] {
  const left: TypedStep[] = []
  for (const each of all) {
    const last = left.at(-1)
    const isUndo =
      last && !stored.has(last.id) && !stored.has(each.id) && isSame(last.inverted, each.step)
    if (isUndo) left.pop()
    else left.push(each)
  }
  return left
}

/** Where the text between two typed words is gone, they keep their order. */
function behind(place: number, words: readonly Range[]): number {
  const word = words.find(({ from }) => from === place)
  return word ? behind(word.to, words) : place
}

/** Makes a step if it still fits. `undone` is the one whose place it takes. */
function attempt(change: Transform, step: Step, undone?: number): boolean {
  try {
    if (change.maybeStep(step).failed) return false
  } catch {
    // Content that may not stand there.
    return false
  }
  if (undone !== undefined) mirror(change.mapping, undone, change.steps.length - 1)
  return true
}

/** Another frame for some blocks takes nothing away that others put between the two. */
const isAsNarrow = (step: Step, now: Step) =>
  !(step instanceof ReplaceAroundStep && now instanceof ReplaceAroundStep) ||
  (step.gapFrom - step.from === now.gapFrom - now.from &&
    step.to - step.gapTo === now.to - now.gapTo)

/** Typed letters stay behind the one that they followed, so that two who write at one place don't mix words. */
function insert(
  change: Transform,
  step: ReplaceStep,
  undone: number,
  theirs: readonly [number, number],
  before: readonly Range[],
  moved?: Slice,
): void {
  const slice = moved ?? step.slice
  const replaced = moved ? undefined : undone
  const find = () => {
    const { pos, deletedAcross } = change.mapping.slice(undone + 1).mapResult(step.from, -1)
    return { pos: behind(pos, before), deletedAcross }
  }
  const at = (position: number) => new ReplaceStep(position, position, slice)
  let place = find()
  const isWritten = hasWords(slice)
  if (place.deletedAcross) {
    if (!isWritten) return
    if (!change.doc.resolve(place.pos).parent.inlineContent) {
      bringBack(change, step.from, undone, theirs)
      place = find()
    }
  }
  if (attempt(change, at(place.pos), replaced) || !isWritten) return
  // What stood around it is gone for good.
  const { paragraph } = change.doc.type.schema.nodes as { paragraph: NodeType }
  const point = insertPoint(change.doc, place.pos, paragraph) ?? change.doc.content.size
  if (slice.content.firstChild?.isInline) {
    change.insert(point, paragraph.create())
    attempt(change, at(point + 1), replaced)
  } else change.replaceRange(point, point, slice)
}

/** Undoes the deletions by others that took the place at which somebody was writing. */
function bringBack(
  change: Transform,
  from: number,
  undone: number,
  [first, end]: readonly [number, number],
): void {
  const { mapping, steps, docs } = change
  for (let i = end - 1; i >= first; i--) {
    const step = steps[i]
    if (!(step instanceof ReplaceStep) || mapping.getMirror(i) !== undefined) continue
    const before = mapping.slice(undone + 1, i).map(from, -1)
    if (!mapping.maps[i]!.mapResult(before, -1).deletedAcross) continue
    const place = change.mapping.slice(i + 1).map(step.from, -1)
    const deleted = docs[i]!.slice(step.from, step.to)
    attempt(change, new ReplaceStep(place, place, deleted), i)
  }
}

/** Takes a block away that is moved, along with what others wrote in it. */
function takeOut(change: Transform, step: ReplaceStep, undone: number): Slice | undefined {
  const mapped = step.map(change.mapping.slice(undone + 1)) as ReplaceStep | null
  if (!mapped) return undefined
  const slice = change.doc.slice(mapped.from, mapped.to)
  return attempt(change, mapped) ? slice : undefined
}

/** A typed deletion, with what was written in its place. What others wrote there meanwhile stays. */
function replace(
  change: Transform,
  step: ReplaceStep,
  undone: number,
  written: readonly Range[],
): void {
  const mapping = change.mapping.slice(undone + 1)
  const from = mapping.map(step.from, 1)
  const to = Math.max(from, mapping.map(step.to, -1))
  const kept = written.filter((range) => range.from < to && range.to > from)
  if (from === to && step.slice.size === 0) return
  if (kept.length === 0) {
    const mapped = new ReplaceStep(from, to, step.slice)
    if (attempt(change, mapped, undone) || !hasWords(step.slice)) return
    if (!attempt(change, new ReplaceStep(from, from, step.slice), undone)) {
      change.replaceRange(from, from, step.slice)
    }
    return
  }
  for (const range of around(change.doc, from, to, kept).toReversed()) {
    attempt(change, new ReplaceStep(range.from, range.to, Slice.empty))
  }
  if (!hasWords(step.slice)) return
  if (!attempt(change, new ReplaceStep(from, from, step.slice), undone)) {
    change.replaceRange(from, from, step.slice)
  }
}
