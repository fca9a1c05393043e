import { cellWords } from '#lib/databases/cellReading.ts'
import {
  type Cells,
  cellOf,
  type DatabaseProperty,
  type DatabaseRow,
  isEmptyCell,
} from '#lib/databases/model.ts'
import { mean } from '#lib/number.ts'

export interface DuplicateMatchConfig {
  propertyIds: readonly string[]
  matchType: 'exact' | 'fuzzy'
  caseSensitive: boolean
  ignoreWhitespace: boolean
  /** From 0 to 1: what a column, and in fuzzy mode the pair of rows, must reach. */
  fuzzyThreshold: number
}

export interface DuplicateGroup<Row extends DatabaseRow = DatabaseRow> {
  id: string
  /** The first is the one that the others were compared with. */
  rows: Row[]
  matchScore: number
  matchedProperties: string[]
}

export type MergeStrategy = 'first' | 'last' | 'mostComplete'

const line = new Uint32Array(1 << 16)

/** How many letters have to be added, taken away or replaced to make one text of the other. */
export function editDistance(a: string, b: string): number {
  // What both begin and end with changes nothing, and costs most of the time.
  let start = 0
  let [endA, endB] = [a.length, b.length]
  while (start < endA && start < endB && a.charCodeAt(start) === b.charCodeAt(start)) start += 1
  while (endA > start && endB > start && a.charCodeAt(endA - 1) === b.charCodeAt(endB - 1)) {
    endA -= 1
    endB -= 1
  }
  const width = endB - start
  const costs = width < line.length ? line : new Uint32Array(width + 1)
  for (let j = 0; j <= width; j += 1) costs[j] = j
  for (let i = 1; i <= endA - start; i += 1) {
    let diagonal = costs[0]!
    costs[0] = i
    const letter = a.charCodeAt(start + i - 1)
    for (let j = 1; j <= width; j += 1) {
      const above = costs[j]!
      const replaced = letter === b.charCodeAt(start + j - 1) ? diagonal : diagonal + 1
      const moved = Math.min(above, costs[j - 1]!) + 1
      costs[j] = Math.min(replaced, moved)
      diagonal = above
    }
  }
  return costs[width]!
}

type Rules = Omit<DuplicateMatchConfig, 'propertyIds'>

function normalise(value: unknown, { caseSensitive, ignoreWhitespace }: Rules): string {
  const text = cellWords(value)
  const plain = ignoreWhitespace ? text.replace(/\s+/g, '') : text
  return caseSensitive ? plain : plain.toLowerCase()
}

const similarity = (a: string, b: string) =>
  a === b ? 1 : 1 - editDistance(a, b) / Math.max(a.length, b.length)

function compareTexts(a: readonly string[], b: readonly string[], rules: Rules) {
  const { matchType, fuzzyThreshold } = rules
  const scores = a.map((text, n) =>
    matchType === 'fuzzy' ? similarity(text, b[n]!) : text === b[n] ? 1 : 0,
  )
  const matched = scores.map((score) => score >= fuzzyThreshold)
  const score = mean(scores)
  const matches = matchType === 'fuzzy' ? score >= fuzzyThreshold : matched.every(Boolean)
  return { matches, score, matched }
}

const textsOf = (row: DatabaseRow, config: DuplicateMatchConfig) =>
  config.propertyIds.map((id) => normalise(cellOf(row, id), config))

export function compareRowsForDuplicates(
  a: DatabaseRow,
  b: DatabaseRow,
  config: DuplicateMatchConfig,
): { matches: boolean; score: number; matchedProperties: string[] } {
  const { matched, ...result } = compareTexts(textsOf(a, config), textsOf(b, config), config)
  return { ...result, matchedProperties: config.propertyIds.filter((_, n) => matched[n]) }
}

function bits(value: number): number {
  let count = value - ((value >>> 1) & 0x55555555)
  count = (count & 0x33333333) + ((count >>> 2) & 0x33333333)
  return (((count + (count >>> 4)) & 0x0f0f0f0f) * 0x01010101) >>> 24
}

const lettersIn = (text: string) => {
  let letters = 0
  for (let n = 0; n < text.length; n += 1) letters |= 1 << (text.charCodeAt(n) & 31)
  return letters
}

/** Says quickly, by lengths and letters, that two rows can't be alike enough. */
function openSieve(texts: readonly (readonly string[])[], threshold: number) {
  const columns = (texts[0] ?? []).map((_, n) => ({
    lengths: Int32Array.from(texts, (line) => line[n]!.length),
    letters: Int32Array.from(texts, (line) => lettersIn(line[n]!)),
  }))
  const allowed = (1 - threshold) * columns.length + 1e-9
  return (a: number, b: number): boolean => {
    let lost = 0
    for (const { lengths, letters } of columns) {
      const longest = Math.max(lengths[a]!, lengths[b]!)
      if (longest === 0) continue
      const own = bits(letters[a]! & ~letters[b]!)
      const theirs = bits(letters[b]! & ~letters[a]!)
      lost += Math.max(Math.abs(lengths[a]! - lengths[b]!), own, theirs) / longest
      if (lost > allowed) return false
    }
    return true
  }
}

/**
 * Finds the texts that may reach a similarity without looking at all of them. A text that differs from another
 * in k letters, cut into k + 1 pieces, has at least one piece in common with it, moved by at most k places.
 */
function openNeighbours(texts: readonly string[], threshold: number) {
  const share = 1 - threshold
  const byLength = new Map<number, { starts: number[]; pieces: Map<string, number[]>[] }>()
  for (const [place, text] of texts.entries()) {
    const { length } = text
    let index = byLength.get(length)
    if (!index) {
      const count = Math.floor((share * length) / threshold + 1e-9) + 1
      const starts = Array.from({ length: count + 1 }, (_, n) => Math.floor((n * length) / count))
      index = { starts, pieces: Array.from({ length: count }, () => new Map()) }
      byLength.set(length, index)
    }
    for (const [n, known] of index.pieces.entries()) {
      const piece = text.slice(index.starts[n], index.starts[n + 1])
      const list = known.get(piece)
      if (list) list.push(place)
      else known.set(piece, [place])
    }
  }
  const seenBy = new Int32Array(texts.length).fill(-1)
  return (anchor: number): number[] => {
    const text = texts[anchor]!
    const found: number[] = []
    const longest = Math.floor(text.length / threshold + 1e-9)
    for (let length = Math.ceil(text.length * threshold - 1e-9); length <= longest; length += 1) {
      const index = byLength.get(length)
      if (!index) continue
      const shift = Math.floor(share * Math.max(length, text.length) + 1e-9)
      for (const [n, known] of index.pieces.entries()) {
        const start = index.starts[n]!
        const size = index.starts[n + 1]! - start
        const last = Math.min(text.length - size, start + shift)
        for (let at = Math.max(0, start - shift); at <= last; at += 1) {
          for (const other of known.get(text.slice(at, at + size)) ?? []) {
            if (other <= anchor || seenBy[other] === anchor) continue
            seenBy[other] = anchor
            found.push(other)
          }
        }
      }
    }
    return found
  }
}

/** For each row, the later ones that are worth a comparison. */
function openCandidates(lines: readonly (readonly string[])[], threshold: number) {
  const width = lines[0]?.length ?? 0
  // However alike the others are, each column must reach this for the rows to reach the whole.
  const least = 1 - width * (1 - threshold)
  if (least >= 0.7) {
    const counts = Array.from(
      { length: width },
      (_, n) => new Set(lines.map((line) => line[n])).size,
    )
    const best = counts.indexOf(Math.max(...counts))
    return openNeighbours(
      lines.map((line) => line[best]!),
      least,
    )
  }
  const places = Array.from(lines.keys())
  return (anchor: number) => places.slice(anchor + 1)
}

/** Rows that are equal after the rules, by their places: in an exact search, that is the whole answer. */
function gatherEqual(texts: readonly (readonly string[])[]): number[][] {
  const groups = new Map<string, number[]>()
  for (const [place, line] of texts.entries()) {
    const key = line.length === 1 ? line[0]! : JSON.stringify(line)
    const group = groups.get(key)
    if (group) group.push(place)
    else groups.set(key, [place])
  }
  return [...groups.values()]
}

/**
 * Gathers rows with those that resemble them, each compared with the first of a group alone. Tells how far it
 * is, since 50,000 different rows take seconds.
 */
export function findDuplicateGroups<Row extends DatabaseRow>(
  rows: readonly Row[],
  config: DuplicateMatchConfig,
  onProgress?: (share: number) => void,
): DuplicateGroup<Row>[] {
  if (config.propertyIds.length === 0 || rows.length < 2) return []
  const texts = rows.map((row) => textsOf(row, config))
  // Equal rows share their fate: they are compared once.
  const equal = gatherEqual(texts)
  const groupOf = (places: number[], sum: number, matched: ReadonlySet<string>) => ({
    id: crypto.randomUUID(),
    rows: places.sort((a, b) => a - b).map((place) => rows[place]!),
    matchScore: sum / (places.length - 1),
    matchedProperties: config.propertyIds.filter((id) => matched.has(id)),
  })
  if (config.matchType === 'exact' && config.fuzzyThreshold > 0) {
    const all = new Set(config.propertyIds)
    return equal.flatMap((places) =>
      places.length > 1 ? groupOf(places, places.length - 1, all) : [],
    )
  }

  const lines = equal.map(([place]) => texts[place!]!)
  // In an exact search with a threshold of 0 every row matches.
  const threshold = config.matchType === 'fuzzy' ? config.fuzzyThreshold : 0
  const mayMatch = openSieve(lines, threshold)
  const candidates = openCandidates(lines, threshold)
  const groups: DuplicateGroup<Row>[] = []
  const isGrouped = new Uint8Array(lines.length)
  for (const anchor of lines.keys()) {
    if (anchor % 500 === 0) onProgress?.(anchor / lines.length)
    if (isGrouped[anchor]) continue
    const places = [...equal[anchor]!]
    let sum = places.length - 1
    const matched = new Set(places.length > 1 ? config.propertyIds : [])
    for (const other of candidates(anchor)) {
      if (isGrouped[other] || !mayMatch(anchor, other)) continue
      const found = compareTexts(lines[anchor]!, lines[other]!, config)
      if (!found.matches) continue
      isGrouped[other] = 1
      places.push(...equal[other]!)
      sum += found.score * equal[other]!.length
      for (const [column, isMatched] of found.matched.entries()) {
        if (isMatched) matched.add(config.propertyIds[column]!)
      }
    }
    if (places.length > 1) groups.push(groupOf(places, sum, matched))
  }
  return groups
}

/** One row's cells out of several: each column's first value, in the order that the strategy gives. */
export function mergeDuplicateRows(
  rows: readonly DatabaseRow[],
  columns: readonly DatabaseProperty[],
  strategy: MergeStrategy = 'first',
): Cells {
  if (rows.length < 2) return { ...((rows[0]?.data as Cells | undefined) ?? {}) }
  const filled = (row: DatabaseRow) =>
    columns.filter(({ id }) => !isEmptyCell(cellOf(row, id))).length
  const order =
    strategy === 'last'
      ? rows.toReversed()
      : strategy === 'mostComplete'
        ? rows.toSorted((a, b) => filled(b) - filled(a))
        : rows
  return Object.fromEntries(
    columns.flatMap(({ id }) => {
      const row = order.find((each) => !isEmptyCell(cellOf(each, id)))
      return row ? [[id, cellOf(row, id)]] : []
    }),
  )
}
