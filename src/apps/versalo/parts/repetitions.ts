/*
 * Finds sources that repeat in a list of segments and works out what follows from that: which
 * empty segments can take over a translation, where translations disagree, and how many words
 * count as new work. Most of it groups by a key that ignores case and outer blanks, while
 * propagation asks for the exact source and the same context. The functions change no segment;
 * they return maps, lists and totals for the caller to show or store. The analyses share one set
 * of categories, so their weights and labels stay in step.
 */
import { type Segment, type SegmentStatus, segmentStatuses } from '../records/segments.ts'

type Counted = Pick<Segment, 'source_text' | 'word_count' | 'char_count' | 'match_percent'> & {
  id: string
  target_text: string
  status: string
  context_before?: string | null
}

/**
 * Blanks inside the text still count: "Open file" with one blank and with two are different keys.
 */
export const repetitionKey = (source: string): string => source.trim().toLowerCase()

/**
 * The place in segmentStatuses is the rank, so the order of that list decides which translation
 * wins. An unknown status gets -1 and loses to the known ones.
 */
const rankOf = (status: string) => segmentStatuses.indexOf(status as SegmentStatus)

export interface RepetitionGroup {
  key: string
  segmentIds: string[]
  bestTranslation?: string
  bestStatus: string
}

/** Sources that a list holds more than once, with the best translation among them. */
export function groupRepetitions(segments: readonly Counted[]): Map<string, RepetitionGroup> {
  const groups = new Map<string, RepetitionGroup>()
  for (const { id, source_text, target_text, status } of segments) {
    const key = repetitionKey(source_text)
    // Blank sources would otherwise form one large group of unrelated segments.
    if (!key) continue
    const group = groups.get(key)
    const best = { bestTranslation: target_text || undefined, bestStatus: status }
    if (!group) groups.set(key, { key, segmentIds: [id], ...best })
    else {
      group.segmentIds.push(id)
      // The comparison is strict, so among equal statuses the first one met stays the best.
      if (rankOf(status) > rankOf(group.bestStatus)) Object.assign(group, best)
    }
  }
  // Groups are built from single segments, so those that stayed alone go at the end. A Map allows
  // deleting while it is walked.
  for (const [key, { segmentIds }] of groups) if (segmentIds.length < 2) groups.delete(key)
  return groups
}

export interface RepetitionInfo {
  count: number
  /**
   * A colour number from 0 to 5. It wraps around, so the first and the seventh distinct source
   * both get 0.
   */
  groupIndex: number
  isFirst: boolean
}

/** As many colours as the badges of repeated sources have. */
export const paletteSize = 6

export function repetitionMap(
  segments: readonly Pick<Segment, 'id' | 'source_text'>[],
): Map<string, RepetitionInfo> {
  const groups = Map.groupBy(segments, ({ source_text }) => repetitionKey(source_text))
  const infos = new Map<string, RepetitionInfo>()
  let index = 0
  for (const members of groups.values()) {
    if (members.length > 1) {
      for (const [i, { id }] of members.entries()) {
        infos.set(id, { count: members.length, groupIndex: index % paletteSize, isFirst: i === 0 })
      }
    }
    index += 1
  }
  return infos
}

/** What sets a text apart from others with the same words: "Open" as a command, one thing and many. */
export const contextKey = ({ context_before, context_after, plural_form }: Segment) =>
  JSON.stringify([context_before, context_after, plural_form])

/** Where a text has the same words and stands in the same context. */
const placeKey = (segment: Segment) => contextKey(segment) + segment.source_text

export interface Propagation {
  id: string
  text: string
}

/**
 * The empty repetitions that get the best translation of their words: in the same context only, since "Open" is a
 * command here and a state there. Those that were filled so before follow a correction, unless somebody took them on.
 */
export function propagations(segments: readonly Segment[], from?: Segment): Propagation[] {
  // With a given segment only its own words matter, which spares grouping the rest. Without one,
  // the whole list is searched for gaps to fill.
  const near = from
    ? segments.filter(({ source_text }) => source_text === from.source_text)
    : segments
  return [...Map.groupBy(near, placeKey).values()].flatMap((group) => {
    if (group.length < 2 || (from && !group.some(({ id }) => id === from.id))) return []
    const known = group.filter(({ target_text }) => target_text.trim())
    // The given segment wins even over a higher status, because its text is the one to spread.
    // Otherwise the highest status does, and the sort is stable, so the earliest of equals is
    // taken.
    const best = from ?? known.toSorted((a, b) => rankOf(b.status) - rankOf(a.status))[0]
    // A draft or an empty text doesn't spread: the best must be at least translated.
    if (!best?.target_text.trim() || rankOf(best.status) < rankOf('translated')) return []
    const others = group.filter(({ id, status }) => id !== best.id && status !== 'locked')
    // Both conditions are needed: once a filled segment moves on to another status, it counts as
    // somebody's own work and is no longer overwritten.
    const isFilled = ({ revision_type, status }: Segment) =>
      revision_type === 'propagate' && status === 'translated'
    // Texts in this group that did not come from propagation, leaving out the best segment itself.
    const written = new Set(
      group
        .filter((each) => each.id !== best.id && !isFilled(each))
        .map(({ target_text }) => target_text),
    )
    // Example: A and a filled B both say "Öffnen", and A is corrected to "Aufmachen". B follows.
    // If C holds "Öffnen" as its own work, B stays as it is, since its text may stem from C.
    const follows = (each: Segment) =>
      from !== undefined &&
      isFilled(each) &&
      each.target_text !== best.target_text &&
      !written.has(each.target_text)
    return others
      .filter((each) => !each.target_text || follows(each))
      .map(({ id }) => ({ id, text: best.target_text }))
  })
}

export interface Inconsistency {
  sourceText: string
  translations: { text: string; segmentIds: string[]; fileIds: string[] }[]
  /**
   * Counts the translated segments of this source, not those still empty.
   */
  segmentCount: number
}

/** Sources that were translated in more than one way, the most frequent first. */
export function findInconsistencies(
  segments: readonly (Pick<Segment, 'id' | 'source_text' | 'target_text'> & { file_id: string })[],
): Inconsistency[] {
  // Gaps are dropped first, or an untranslated segment would pass for another way of translating.
  const translated = segments.filter(({ target_text }) => target_text.trim())
  return [...Map.groupBy(translated, ({ source_text }) => repetitionKey(source_text)).values()]
    .flatMap((group): Inconsistency[] => {
      // Translations are compared with their case, though sources are not: "Datei" and "datei"
      // make two variants.
      const variants = Map.groupBy(group, ({ target_text }) => target_text.trim())
      if (variants.size < 2) return []
      return [
        {
          sourceText: group[0]!.source_text,
          translations: [...variants].map(([text, members]) => ({
            text,
            segmentIds: members.map(({ id }) => id),
            fileIds: [...new Set(members.map(({ file_id }) => file_id))],
          })),
          segmentCount: group.length,
        },
      ]
    })
    .sort((a, b) => b.segmentCount - a.segmentCount)
}

export const analysisCategories = [
  { category: 'ice', label: 'Match in context', defaultWeight: 0 },
  { category: 'exact', label: 'Match 100%', defaultWeight: 0.1 },
  { category: 'repetition', label: 'Repetition', defaultWeight: 0.1 },
  { category: 'fuzzy95', label: 'Match 95–99%', defaultWeight: 0.3 },
  { category: 'fuzzy85', label: 'Match 85–94%', defaultWeight: 0.5 },
  { category: 'fuzzy75', label: 'Match 75–84%', defaultWeight: 0.7 },
  { category: 'fuzzy50', label: 'Match 50–74%', defaultWeight: 0.9 },
  { category: 'new', label: 'New', defaultWeight: 1 },
] as const
export type AnalysisCategory = (typeof analysisCategories)[number]['category']

/**
 * The order of the checks matters. A full match comes before a repetition, and a repetition before
 * a partial match: a repeated segment at 96% is a repetition, one at 100% is exact or in context.
 */
function categoryOf(percent: number, isRepetition: boolean, hasContext: boolean): AnalysisCategory {
  if (percent >= 100) return hasContext ? 'ice' : 'exact'
  if (isRepetition) return 'repetition'
  if (percent >= 95) return 'fuzzy95'
  if (percent >= 85) return 'fuzzy85'
  if (percent >= 75) return 'fuzzy75'
  return percent >= 50 ? 'fuzzy50' : 'new'
}

/**
 * Only null and undefined mean that there is no context; an empty text counts as one.
 */
const isPresent = (context: string | null | undefined) => context !== null && context !== undefined

/** What a file costs, by how much of it is known already. */
export function computeFileAnalysis(
  segments: readonly Counted[],
  weights: Record<AnalysisCategory, number>,
  rate: number,
) {
  // The first segment of a group is weighed by its own match, since that work has to be done once.
  // The ones after it are repetitions.
  const later = new Set(
    [...groupRepetitions(segments).values()].flatMap(({ segmentIds }) => segmentIds.slice(1)),
  )
  const byCategory = Map.groupBy(segments, (segment) =>
    categoryOf(segment.match_percent, later.has(segment.id), isPresent(segment.context_before)),
  )
  const rows = analysisCategories.map(({ category, label }) => {
    // Grouping makes no entry for a category without segments, yet its row still appears, with
    // zeros.
    const own = byCategory.get(category) ?? []
    const wordCount = total(own, 'word_count')
    const weight = weights[category]
    return {
      category,
      label,
      segmentCount: own.length,
      wordCount,
      charCount: total(own, 'char_count'),
      weight,
      weightedWords: Math.round(wordCount * weight),
    }
  })
  // Adds up the rounded rows, so that the total agrees with the rows shown: 25 words at 0.1 give
  // 2.5, which enters as 3.
  const totalWeightedWords = rows.reduce((sum, row) => sum + row.weightedWords, 0)
  return {
    rows,
    totalSegments: segments.length,
    totalWords: total(segments, 'word_count'),
    totalChars: total(segments, 'char_count'),
    totalWeightedWords,
    estimatedCost: totalWeightedWords * rate,
  }
}

const total = (segments: readonly Counted[], field: 'word_count' | 'char_count') =>
  segments.reduce((sum, segment) => sum + segment[field], 0)

/**
 * Both ends of a band belong to it. The last band also takes what fits no other, so it must stay
 * last.
 */
const matchBands = [
  { label: 'Exact', range: '100%', min: 100, max: 100, color: '#10b981', weight: 0.1 },
  { label: 'Very close', range: '95–99%', min: 95, max: 99, color: '#06b6d4', weight: 0.3 },
  { label: 'Close', range: '85–94%', min: 85, max: 94, color: '#3b82f6', weight: 0.5 },
  { label: 'Similar', range: '75–84%', min: 75, max: 84, color: '#f59e0b', weight: 0.7 },
  { label: 'Distant', range: '50–74%', min: 50, max: 74, color: '#f97316', weight: 0.9 },
  { label: 'New', range: '0–49%', min: 0, max: 49, color: '#9ca3af', weight: 1 },
]

export function computeMatchBands(
  segments: readonly Pick<Segment, 'match_percent' | 'word_count'>[],
) {
  // Fresh copies for each call, as the counters below are changed in place and would otherwise add
  // up in the shared list.
  const bands = matchBands.map(({ min, max, ...band }) => ({
    ...band,
    min,
    max,
    count: 0,
    wordCount: 0,
  }))
  for (const { match_percent, word_count } of segments) {
    const percent = match_percent ?? 0
    const band = bands.find(({ min, max }) => min <= percent && max >= percent) ?? bands.at(-1)!
    band.count += 1
    band.wordCount += word_count
  }
  const words = bands.reduce((sum, { wordCount }) => sum + wordCount, 0)
  // 100 exact words and 100 new ones weigh 10 + 100 = 110, which leaves 90 of 200 saved, so 45%.
  // Without words the percentages are 0, not a division by zero.
  const weighted = bands.reduce((sum, { wordCount, weight }) => sum + wordCount * weight, 0)
  return {
    buckets: bands.filter(({ count }) => count > 0).map(({ min: _, max: __, ...bucket }) => bucket),
    totalSegments: segments.length,
    totalWords: words,
    weightedWords: Math.round(weighted),
    leveragePercent: words ? Math.round(((words - weighted) / words) * 100) : 0,
    estimatedSavings: words ? Math.round((1 - weighted / words) * 100) : 0,
  }
}

/** How much of a list the memory knows, and what repeats in it and between its files. */
export function analyzeSegments(
  segments: readonly (Counted & { file_id: string })[],
  units: readonly { source_text: string; quality_score: number }[],
) {
  // Units with a quality score of 0 or less don't count as known.
  const known = new Set(
    units
      .filter(({ quality_score }) => quality_score > 0)
      .map((unit) => repetitionKey(unit.source_text)),
  )
  const groups = Map.groupBy(segments, ({ source_text }) => repetitionKey(source_text))
  const buckets = analysisCategories.map((category) => ({
    ...category,
    segments: 0,
    words: 0,
    chars: 0,
  }))
  const met = new Set<string>()
  for (const segment of segments) {
    const key = repetitionKey(segment.source_text)
    // A source found in the memory counts as a full match, whatever percentage the segment
    // carries.
    const percent = known.has(key) ? 100 : segment.match_percent
    const hasContext = percent === 100 && isPresent(segment.context_before)
    // The key is added to the met ones after this check, so the first occurrence is not taken for
    // a repetition. The order of the segments therefore decides which one counts as the original.
    const category = categoryOf(percent, met.has(key), hasContext)
    met.add(key)
    const bucket = buckets.find((each) => each.category === category)!
    bucket.segments += 1
    bucket.words += segment.word_count
    bucket.chars += segment.char_count
  }
  // Words are those of the first segment times the count: 4 words met 3 times give 12.
  const repeated = [...groups.values()].map((group) => ({
    sourceText: group[0]!.source_text,
    count: group.length,
    wordCount: group[0]!.word_count * group.length,
    firstSegmentId: group[0]!.id,
    fileIds: [...new Set(group.map(({ file_id }) => file_id))],
  }))
  const byCount = (a: { count: number }, b: { count: number }) => b.count - a.count
  return {
    buckets,
    totalSegments: segments.length,
    totalWords: total(segments, 'word_count'),
    totalChars: total(segments, 'char_count'),
    weightedWords: buckets.reduce(
      (sum, { words, defaultWeight }) => sum + Math.round(words * defaultWeight),
      0,
    ),
    repetitionGroups: repeated
      .filter(({ count }) => count > 1)
      .map(({ fileIds: _, ...group }) => group)
      .sort(byCount),
    crossFileRepetitions: repeated
      .filter(({ fileIds }) => fileIds.length > 1)
      .map(({ firstSegmentId: _, ...group }) => group)
      .sort(byCount),
  }
}
