import type { Node, Slice } from '@tiptap/pm/model'
import { type Mappable, ReplaceStep, type Transform } from '@tiptap/pm/transform'

export interface Range {
  from: number
  to: number
}

export const hasWords = ({ content }: Slice) => {
  let has = false
  content.descendants((node) => {
    has ||= node.isText || node.isAtom
    return !has
  })
  return has
}

export const rangeOf = ({ from, slice }: ReplaceStep): Range => ({ from, to: from + slice.size })

export const mapRanges = (ranges: readonly Range[], mapping: Mappable): Range[] =>
  ranges.flatMap((range) => {
    const [from, to] = [mapping.map(range.from, 1), mapping.map(range.to, -1)]
    return from < to ? [{ from, to }] : []
  })

/** Where words stand that others wrote, in the order of the text. */
export function writtenSince(
  { steps, mapping, doc }: Transform,
  first: number,
  isOthers: (i: number) => boolean,
): Range[] {
  const ranges: Range[] = []
  for (let i = first; i < steps.length; i++) {
    const step = steps[i]
    // A block that was only moved holds nothing new.
    if (!isOthers(i - first) || mapping.getMirror(i) !== undefined) continue
    if (!(step instanceof ReplaceStep) || !hasWords(step.slice)) continue
    ranges.push(...mapRanges([rangeOf(step)], mapping.slice(i + 1)))
  }
  const joined: Range[] = []
  for (const range of ranges.sort((a, b) => a.from - b.from)) {
    const last = joined.at(-1)
    if (last && range.from <= last.to) last.to = Math.max(last.to, range.to)
    else joined.push(range)
  }
  return joined.filter(({ from, to }) => hasWords(doc.slice(from, to)))
}

/** The largest parts between two places that hold nothing of what is to be kept. */
export function around(doc: Node, from: number, to: number, kept: readonly Range[]): Range[] {
  const parts: Range[] = []
  doc.nodesBetween(from, to, (node, start) => {
    const end = start + node.nodeSize
    const inside = kept.filter((range) => range.from < end && range.to > start)
    if (node.isText) {
      let next = Math.max(start, from)
      for (const range of inside) {
        if (range.from > next) parts.push({ from: next, to: range.from })
        next = Math.max(next, range.to)
      }
      if (Math.min(end, to) > next) parts.push({ from: next, to: Math.min(end, to) })
      return false
    }
    const isWhole = start >= from && end <= to
    // A line in which others write stays as it is.
    if (inside.length > 0 || !isWhole) return !(isWhole && node.isTextblock)
    parts.push({ from: start, to: end })
    return false
  })
  return parts
}
