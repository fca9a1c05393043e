import { roundTo, sum } from '../number.ts'
import { columnEntries, type Entries, keysOf, optionEntries, rowEntries } from './entries.ts'
import { type FormQuestion, optionsOf, pointsOf } from './form.ts'

/** How often one value was given to a question of one version. */
export interface AnswerCount {
  version_id: string
  /** The place in a list, counted from 1, or the key in a map. */
  part: string | null
  value: string
  count: number
}

export interface OptionCount {
  name: string
  count: number
  /** Of those who answered, in percent. */
  share: number
}

export interface AnswerSummary {
  /** How many people answered. */
  people: number
  /** What was chosen, and how often; for a ranking, the average place stands in `place`. */
  options?: (OptionCount & { place?: number })[]
  average?: number
  least?: number
  most?: number
  /** How many answered before the question was changed, in words or on another scale. The figures leave them out. */
  uncounted?: number
  /** Those who gave 9 or 10, less those who gave 6 or less, in percent. */
  promoters?: number
  matrix?: { row: string; counts: OptionCount[] }[]
}

/** A question as each version of its form had it, the latest first. */
export type QuestionVersions = ReadonlyMap<string, FormQuestion>

/**
 * Entries of all versions under their lasting keys: what was worded anew counts as one, under the words of today. Those that
 * were taken out since stand behind the others, but for one whose words another has by now: the two were made one.
 */
function knownEntries(
  current: FormQuestion,
  versions: QuestionVersions,
  entriesOf: (question: FormQuestion) => Entries,
) {
  const names = new Map<string, string>()
  const byText = new Map<string, string>()
  const heirs = new Map<string, string>()
  for (const question of [current, ...versions.values()]) {
    const entries = entriesOf(question)
    for (const [i, key] of keysOf(entries).entries()) {
      if (names.has(key) || heirs.has(key)) continue
      const text = entries.texts[i]!
      const heir = question === current ? undefined : byText.get(text)
      if (heir !== undefined) {
        heirs.set(key, heir)
        continue
      }
      names.set(key, text)
      if (!byText.has(text)) byText.set(text, key)
    }
  }
  return {
    names,
    /** Under which key the entry of one version counts. */
    keyOf: (question: FormQuestion, place: number): string | undefined => {
      const key = keysOf(entriesOf(question))[place]
      return key === undefined ? undefined : (heirs.get(key) ?? key)
    },
  }
}

const shares = (counts: ReadonlyMap<string, number>, people: number): OptionCount[] =>
  [...counts].map(([name, count]) => ({ name, count, share: people ? (count / people) * 100 : 0 }))

const total = (counts: readonly AnswerCount[]) => sum(counts.map(({ count }) => Number(count)))

const lists = ['checkbox', 'ranking', 'picture_choice']
const choices = ['multiple_choice', 'dropdown', ...lists]
export const isCounted = (type: string): boolean =>
  [...choices, 'yes_no', 'legal', 'rating', 'scale', 'nps', 'number', 'matrix', 'payment'].includes(
    type,
  )

/** What people answered to a question, whichever of its versions they were given. */
export function summarize(
  current: FormQuestion,
  versions: QuestionVersions,
  counts: readonly AnswerCount[],
): AnswerSummary {
  const { type } = current
  if (type === 'matrix') return matrixSummary(current, versions, counts)
  // Everybody who answered with a list has a first item in it.
  const people = total(counts.filter(({ part }) => part === null || part === '1'))
  if (choices.includes(type)) return optionSummary(current, versions, counts, people)

  if (type === 'yes_no' || type === 'legal' || type === 'payment') {
    const known = new Map<string, number>(
      type === 'yes_no'
        ? [
            ['Yes', 0],
            ['No', 0],
          ]
        : [],
    )
    for (const { value, count } of counts) {
      const name = type === 'legal' ? 'Accepted' : value
      known.set(name, (known.get(name) ?? 0) + Number(count))
    }
    return { people, options: shares(known, people) }
  }

  // Five of five stars would count as 5 of 10, and whoever gave them as somebody who advises against us.
  const isOnScale = ({ version_id }: AnswerCount) =>
    type === 'number' || hasSamePoints(versions.get(version_id) ?? current, current)
  const figures = counts.flatMap((each) => {
    const figure = Number(each.value)
    return Number.isFinite(figure) && isOnScale(each) ? [{ figure, count: Number(each.count) }] : []
  })
  const answered = sum(figures.map(({ count }) => count))
  const uncounted = people - answered
  figures.sort((a, b) => a.figure - b.figure)
  const byPoint = new Map(
    type === 'number' ? [] : pointsOf(current).map((point) => [String(point), 0]),
  )
  for (const { figure, count } of figures) {
    byPoint.set(String(figure), (byPoint.get(String(figure)) ?? 0) + count)
  }
  const within = (from: number, to: number) =>
    sum(figures.map(({ figure, count }) => (figure >= from && figure <= to ? count : 0)))
  return {
    people,
    ...(uncounted > 0 && { uncounted }),
    ...(answered > 0 && {
      average: sum(figures.map(({ figure, count }) => figure * count)) / answered,
      least: Math.min(...figures.map(({ figure }) => figure)),
      most: Math.max(...figures.map(({ figure }) => figure)),
    }),
    // On a shorter scale, nobody can give a 9.
    ...(type === 'nps' &&
      pointsOf(current).at(-1) === 10 &&
      answered > 0 && {
        promoters: roundTo(((within(9, 10) - within(0, 6)) / answered) * 100),
      }),
    // Of amounts that are hardly ever alike, only the figures say something.
    ...((type !== 'number' || byPoint.size <= 30) && { options: shares(byPoint, answered) }),
  }
}

const hasSamePoints = (a: FormQuestion, b: FormQuestion) =>
  pointsOf(a).join() === pointsOf(b).join()

function optionSummary(
  current: FormQuestion,
  versions: QuestionVersions,
  counts: readonly AnswerCount[],
  people: number,
): AnswerSummary {
  const entriesOf = (question: FormQuestion): Entries => ({
    ...optionEntries(question),
    texts: optionsOf(question),
  })
  const { names, keyOf } = knownEntries(current, versions, entriesOf)
  const byKey = new Map([...names.keys()].map((key) => [key, 0]))
  /** Of a ranking: where each stood, and how often. What was chosen before it was one has no place. */
  const places = new Map<string, { sum: number; count: number }>()
  let others = 0
  for (const { version_id, part, value, count } of counts) {
    const question = versions.get(version_id) ?? current
    const key = keyOf(question, entriesOf(question).texts.indexOf(value))
    if (key === undefined) {
      others += Number(count)
      continue
    }
    byKey.set(key, (byKey.get(key) ?? 0) + Number(count))
    if (part === null || question.type !== 'ranking') continue
    const placed = places.get(key) ?? { sum: 0, count: 0 }
    places.set(key, {
      sum: placed.sum + Number(part) * Number(count),
      count: placed.count + Number(count),
    })
  }
  const isHere = new Set(keysOf(entriesOf(current)))
  const options = [...byKey].flatMap(([key, count]) => {
    if (count === 0 && !isHere.has(key)) return []
    const own = { name: names.get(key)!, count, share: people ? (count / people) * 100 : 0 }
    const placed = current.type === 'ranking' ? places.get(key) : undefined
    return placed ? { ...own, place: placed.sum / placed.count } : own
  })
  if (others > 0) {
    options.push({ name: 'Other', count: others, share: people ? (others / people) * 100 : 0 })
  }
  return { people, options }
}

function matrixSummary(
  current: FormQuestion,
  versions: QuestionVersions,
  counts: readonly AnswerCount[],
): AnswerSummary {
  const rowsOf = ({ validation }: FormQuestion) => rowEntries(validation)
  const columnsOf = ({ validation }: FormQuestion) => columnEntries(validation)
  const rows = knownEntries(current, versions, rowsOf)
  const columns = knownEntries(current, versions, columnsOf)
  const cells = new Map<string, Map<string, number>>()
  for (const { version_id, part, value, count } of counts) {
    const question = versions.get(version_id) ?? current
    const row = rows.keyOf(question, Number(part))
    const column = columns.keyOf(question, Number(value))
    if (row === undefined || column === undefined) continue
    const own = cells.get(row) ?? new Map<string, number>()
    cells.set(row, own.set(column, (own.get(column) ?? 0) + Number(count)))
  }
  const stands = new Set(keysOf(rowsOf(current)))
  const matrix = [...rows.names].flatMap(([key, row]) => {
    const own = cells.get(key) ?? new Map<string, number>()
    if (own.size === 0 && !stands.has(key)) return []
    const people = sum([...own.values()])
    return {
      row,
      counts: [...columns.names].map(([column, name]) => {
        const count = own.get(column) ?? 0
        return { name, count, share: people ? (count / people) * 100 : 0 }
      }),
    }
  })
  const people = Math.max(0, ...matrix.map(({ counts: own }) => sum(own.map(({ count }) => count))))
  return { people, matrix }
}
