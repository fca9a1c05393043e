import type { Unit } from '#lib/localisation/units.ts'
import { tmSimilarity } from '../memory/similarity.ts'
import type { Segment } from '../records/segments.ts'

export type FormerSegment = Pick<
  Segment,
  'id' | 'segment_number' | 'plural_form' | 'source_text' | 'context_before' | 'tags'
>

/** Texts that are less alike are two texts. */
const leastAlike = 50
/** A changed sentence stands about where it stood. */
const reach = 10

interface Taken {
  former: string
  percent?: number
}

/**
 * Which text of an earlier version each text of a file continues, none of them twice: the same words under the same key,
 * under a new one, in another context, and at last words that were changed.
 */
function continued(
  units: readonly Unit[],
  former: readonly FormerSegment[],
): ReadonlyMap<Unit, Taken> {
  const taken = new Map<Unit, Taken>()
  const free = new Map(former.map((segment) => [segment.id, segment]))
  const numbers = new Map<Unit, number>()
  const take = (unit: Unit, segment: FormerSegment, percent?: number) => {
    free.delete(segment.id)
    taken.set(unit, { former: segment.id, percent })
    numbers.set(unit, segment.segment_number)
  }
  const pair = (parts: (text: TextPlace) => readonly unknown[]) => {
    const waiting = Map.groupBy(free.values(), (segment) => JSON.stringify(parts(placeIn(segment))))
    for (const unit of units) {
      if (taken.has(unit)) continue
      const next = waiting.get(JSON.stringify(parts(placeOf(unit))))?.shift()
      if (next) take(unit, next)
    }
  }
  pair(({ form, source, before, tags }) => [form, source, before, tags])
  pair(({ form, source, before }) => [form, source, before])
  pair(({ form, source }) => [form, source])

  const byKey = Map.groupBy(free.values(), (segment) => keyOf(placeIn(segment)))
  const byNumber = Map.groupBy(free.values(), ({ segment_number }) => segment_number)
  let last = 0
  for (const unit of units) {
    last = numbers.get(unit) ?? last
    if (taken.has(unit)) continue
    const near = Array.from({ length: reach }, (_, i) => byNumber.get(last + i) ?? []).flat()
    const key = keyOf(placeOf(unit))
    const [best] = [...((key && byKey.get(key)) || []), ...near]
      .filter(({ id, plural_form }) => free.has(id) && plural_form === (unit.form ?? 0))
      .map((segment) => ({ segment, percent: tmSimilarity(unit.source, segment.source_text) }))
      .filter(({ percent }) => percent >= leastAlike)
      .sort((a, b) => b.percent - a.percent)
    if (best) take(unit, best.segment, Math.min(99, best.percent))
  }
  return taken
}

interface TextPlace {
  form: number
  source: string
  before: string | null
  tags: readonly string[]
}
const placeOf = ({ form = 0, source, before, tags = [] }: Unit): TextPlace => ({
  form,
  source,
  before: before ?? null,
  tags,
})
const placeIn = (segment: FormerSegment): TextPlace => ({
  form: segment.plural_form,
  source: segment.source_text,
  before: segment.context_before,
  tags: segment.tags,
})
const keyOf = ({ form, tags }: TextPlace) => (tags.length ? JSON.stringify([form, tags]) : '')

/** Whether a file is likely to be the newer version of another: many files are called the same and hold other texts. */
export function isNewerVersion(sources: readonly string[], former: readonly string[]): boolean {
  const before = new Set(former)
  const same = sources.filter((source) => before.has(source)).length
  return same > 0 && same * 3 >= Math.min(sources.length, before.size)
}

/** The texts of a newer version, in each language on their own, with what they continue there. */
export const withFormer = (
  units: readonly Unit[],
  languages: readonly string[],
  former: ReadonlyMap<string, readonly FormerSegment[]>,
): Unit[] =>
  languages.flatMap((language) => {
    const own = units.filter(({ only = language }) => only === language)
    const taken = continued(own, former.get(language) ?? [])
    return own.map((unit) => ({ ...unit, only: language, ...taken.get(unit) }))
  })
