/*
 * Turns question files and pasted lists into question drafts, and stored questions back into CSV
 * or JSON. Both file formats are brought to one flat shape, which a single check turns into either
 * a draft or a sentence about what is wrong. Bad entries of a file are reported beside the good
 * ones, while a pasted list throws on broken JSON or on a place that fits no answer. Right answers
 * are given as places counted from zero. What has no column of its own travels in an extra field
 * named more, and is joined to the draft after the check.
 */
import type { Json } from '#core/data/client.ts'
import { difficultyLevels, questionTypes } from '#lib/assessments/vocabulary.ts'
import { readCsv, writeCsv } from '#lib/csv.ts'
import { isObject, readFilled, readList, readNumber, readObject, readText } from '#lib/read.ts'
import type { AssessmentQuestion, QuestionDraft } from '../records/tests.ts'
import { textOf } from '../records/tests.ts'
import { newOption, optionsFor } from './questionDraft.ts'

/** What a file or a pasted list came to: questions, and what could not be read of it. */
export interface ReadList {
  drafts: QuestionDraft[]
  /**
   * One sentence for each entry that was left out of the drafts, or a single one when the file as
   * a whole can't be used.
   */
  problems: string[]
}

/**
 * The order matters for writing, since writeQuestionFile lays its cells out in the same order.
 * Reading a file goes by the names, so there the columns may stand in another order.
 */
const header =
  'type,content,difficulty,points,category,tags,option_a,option_b,option_c,option_d,correct_index,explanation'

/**
 * The 2 near the end of the first question is a place, not an answer: of 2, 3, 4, 5 the place 2
 * holds the 4. The true_false row leaves its options empty, and textsOf fills them in.
 */
export const csvTemplate = [
  header,
  'multiple_choice,"What is 2+2?",beginner,5,"math","arithmetic,basics",2,3,4,5,2,"The sum of 2 and 2 is 4"',
  'true_false,"The sky is blue",beginner,3,"science","nature,basics",,,,,,',
  'open_ended,"Explain OOP principles",intermediate,10,"programming","oop,concepts",,,,,,""',
].join('\n')

export const jsonTemplate = JSON.stringify(
  [
    {
      type: 'multiple_choice',
      content: 'What is 2+2?',
      difficulty: 'beginner',
      points: 5,
      category: 'math',
      tags: ['arithmetic', 'basics'],
      options: ['2', '3', '4', '5'],
      correctIndex: 2,
      explanation: 'The sum of 2 and 2 is 4',
    },
  ],
  null,
  2,
)

/**
 * Blank tags are dropped, so "a, ,b" split at the comma gives a and b, and an empty text gives an
 * empty list.
 */
const splitTags = (text: string, mark: string) =>
  text
    .split(mark)
    .map((tag) => tag.trim())
    .filter(Boolean)

/** The fields of one line: commas within quotes belong to their field. */
export function splitCsvLine(line: string): string[] {
  // Starts with one empty field, so an empty line gives one empty field and not none. Letters are
  // added to the last field until a comma outside quotes opens the next.
  const fields = ['']
  let isQuoted = false
  for (let i = 0; i < line.length; i += 1) {
    const letter = line[i]!
    // Has to be tested before the single quote below, which would otherwise close the field. A
    // doubled quote within quotes stands for one: "a,""b""",c gives the fields a,"b" and c.
    if (letter === '"' && isQuoted && line[i + 1] === '"') {
      fields[fields.length - 1] += '"'
      // Steps over the second quote of the pair, which would otherwise switch the quoting off.
      i += 1
    } else if (letter === '"') isQuoted = !isQuoted
    else if (letter === ',' && !isQuoted) fields.push('')
    else fields[fields.length - 1] += letter
  }
  return fields
}

interface Choices {
  type: string
  /** In their places, of which some may be empty. */
  labels: readonly string[]
  /** What stands where the right one's place should: a number, several, or nothing. */
  right: string
}

/**
 * Takes commas and semicolons alike, so "0,2" and "0;2" both give 0 and 2. The comma form is also
 * what String makes of a JSON list of places.
 */
const placesIn = (right: string) => splitTags(right.replaceAll(',', ';'), ';')

/**
 * A true_false question whose labels are all blank gets the labels of optionsFor. The check and
 * the building of options both go through here, so a place is judged against the same labels that
 * are later marked.
 */
const textsOf = ({ type, labels }: Choices) =>
  type === 'true_false' && !labels.some((label) => label.trim())
    ? optionsFor('true_false').map(({ label }) => label)
    : labels

/** Never guesses which answer is right: without one, the question waits for it. */
function choicesOf(choices: Choices): QuestionDraft['options'] {
  // Blank labels are dropped only after the right ones are marked, because the places count the
  // blanks too. With the labels a, blank, c and the place 2, c is marked; dropping first would
  // leave nothing at 2.
  const places = placesIn(choices.right)
  return textsOf(choices)
    .map((label, i) => newOption(label, places.includes(String(i))))
    .filter(({ label }) => label.trim())
}

/**
 * No place at all passes, since every holds for an empty list. Otherwise each must be a plain
 * whole number that leads to a filled label: "01" is turned down because choicesOf compares it as
 * text with "1".
 */
const isPlace = (choices: Choices) =>
  placesIn(choices.right).every(
    (place) => /^(0|[1-9]\d*)$/.test(place) && textsOf(choices)[Number(place)]?.trim(),
  )

/** What else belongs to some questions, and has no column: the columns of a matrix, how far a number may be off, a good answer. */
function moreOf({ content, options, solution }: AssessmentQuestion) {
  // The text is taken out because it has a column of its own.
  const { text: _, ...rest } = readObject(content)
  // Holds null for an option without a solution, so that the others keep their places in the list.
  const solutions = options.map((option) => option.solution ?? null)
  return {
    ...(Object.keys(rest).length > 0 && { content: rest }),
    ...(solutions.some(Boolean) && { solutions }),
    ...(Object.keys(readObject(solution)).length > 0 && { solution }),
  }
}

function withMore(draft: QuestionDraft, given: unknown): QuestionDraft {
  const more = readObject(given)
  if (Object.keys(more).length === 0) return draft
  const solutions = readList(more.solutions)
  // The draft's own content is spread last, so the text from its column wins over a text within
  // more. Solutions are matched to options by place, and an entry that is no string leaves its
  // option as it was.
  return {
    ...draft,
    content: { ...(readObject(more.content) as Record<string, Json>), ...draft.content },
    ...(isObject(more.solution) && { solution: more.solution as Record<string, Json> }),
    options: draft.options?.map((option, i) =>
      typeof solutions[i] === 'string' ? { ...option, solution: solutions[i] } : option,
    ),
  }
}

/**
 * Text that is no JSON comes back as undefined instead of throwing, so one bad cell doesn't stop
 * the reading of the other rows.
 */
function readMore(text: string): unknown {
  try {
    return text ? JSON.parse(text) : undefined
  } catch {
    return undefined
  }
}

/** A question file, by the names of its columns. */
export function readQuestionFile(name: string, text: string): ReadList {
  if (name.toLowerCase().endsWith('.json')) return readJsonQuestions(text)
  // An empty file has no first row. The default makes that an empty list of columns, which ends in
  // the message below.
  const [first = [], ...rows] = readCsv(text)
  const columns = first.map((cell) => cell.trim().toLowerCase())
  if (!columns.includes('type') || !columns.includes('content')) {
    return { drafts: [], problems: [`The first line has to name the columns: ${header}`] }
  }
  const problems: string[] = []
  const drafts = rows.flatMap((row, i) => {
    // A column that the file lacks has the index -1, where a row holds nothing, so it reads as
    // empty text just like a short row.
    const cell = (column: string) => row[columns.indexOf(column)]?.trim() ?? ''
    // Places follow the order of the option columns in the file, not their letters.
    const labels = columns.filter((name) => /^option_[a-z]$/.test(name)).map(cell)
    const found = checked({
      type: cell('type'),
      text: cell('content'),
      difficulty: cell('difficulty'),
      points: cell('points') ? Number(cell('points')) : 1,
      category: cell('category'),
      tags: splitTags(cell('tags'), ','),
      explanation: cell('explanation'),
      labels,
      right: cell('correct_index'),
    })
    if (typeof found !== 'string') return [withMore(found, readMore(cell('more')))]
    problems.push(`Line ${i + 2}: ${found}`)
    return []
  })
  return { drafts, problems }
}

interface Found extends Choices {
  text: string
  difficulty: string
  points: number
  category: string
  tags: string[]
  explanation: string
}

/**
 * A string as the result means a problem, and the callers tell the two apart by typeof. The first
 * rule that fails is the one reported.
 */
function checked(found: Found): QuestionDraft | string {
  const { type, text, difficulty, points, category, tags, explanation, labels, right } = found
  // Asks for own keys only, so a word such as "constructor" doesn't pass as a type.
  if (!Object.hasOwn(questionTypes, type)) return `there is no type “${type}”`
  if (!text) return 'it has no question'
  if (difficulty && !Object.hasOwn(difficultyLevels, difficulty))
    return `there is no difficulty “${difficulty}”`
  // Written with a negation so that NaN fails as well: "abc" becomes NaN, and NaN >= 0 is false.
  // Zero points are allowed.
  if (!(points >= 0)) return 'its points are no number'
  if (!isPlace(found)) return `“${right}” is no place of an answer`
  return {
    type,
    content: { text },
    points,
    difficulty: difficulty || 'intermediate',
    category: category || 'general',
    tags,
    explanation: explanation || null,
    options: choicesOf({ type, labels, right }),
  }
}

function readJsonQuestions(text: string): ReadList {
  let list: unknown
  try {
    list = JSON.parse(text)
  } catch (error) {
    return { drafts: [], problems: [(error as Error).message] }
  }
  if (!Array.isArray(list))
    return { drafts: [], problems: ['The file holds no list of questions.'] }
  const problems: string[] = []
  const drafts = list.flatMap((entry, i) => {
    const each = readObject(entry)
    // The content may be plain text or an object with a text. A correctIndex of [0, 2] becomes
    // "0,2", which placesIn takes apart again.
    const found = checked({
      type: readText(each.type, ''),
      text: readFilled(each.content) ?? readFilled(readObject(each.content).text) ?? '',
      difficulty: readText(each.difficulty, ''),
      points: readNumber(each.points, 1),
      category: readText(each.category, ''),
      tags: readList(each.tags).map(String),
      explanation: readText(each.explanation, ''),
      labels: readList(each.options).map(String),
      right: each.correctIndex === undefined ? '' : String(each.correctIndex),
    })
    if (typeof found !== 'string') return [withMore(found, each.more)]
    problems.push(`Question ${i + 1}: ${found}`)
    return []
  })
  return { drafts, problems }
}

export function writeQuestionFile(
  questions: readonly AssessmentQuestion[],
  format: 'csv' | 'json',
): string {
  const rows = questions.map((question) => {
    // The places of the right options: with the second and fourth marked this is [1, 3].
    const right = question.options.flatMap(({ is_correct }, i) => (is_correct ? [i] : []))
    const more = moreOf(question)
    return {
      question,
      right,
      labels: question.options.map(({ label }) => label),
      more: Object.keys(more).length > 0 ? more : undefined,
    }
  })
  if (format === 'json') {
    // A single right place is written as a number, several as a list. With none the key is left
    // out, which reads back as a question still waiting for its answer.
    const list = rows.map(({ question, right, labels, more }) => ({
      type: question.type,
      content: textOf(question),
      difficulty: question.difficulty,
      points: question.points,
      category: question.category,
      tags: question.tags,
      options: labels,
      ...(right.length > 0 && { correctIndex: right.length > 1 ? right : right[0] }),
      explanation: question.explanation ?? '',
      ...(more && { more }),
    }))
    return JSON.stringify(list, null, 2)
  }
  // The usual columns, and others only where a question needs them.
  const most = Math.max(4, ...rows.map(({ labels }) => labels.length))
  // With six options at most, these are e and f. With four or fewer there are none, and the file
  // keeps the usual columns.
  const others = [...'efghijklmnopqrstuvwxyz'].slice(0, most - 4)
  const hasMore = rows.some(({ more }) => more)
  // Each row must have as many cells as the header, in the same order. The fifth option and later
  // ones therefore come after the explanation, and more comes last.
  return writeCsv([
    [
      ...header.split(','),
      ...others.map((letter) => `option_${letter}`),
      ...(hasMore ? ['more'] : []),
    ],
    ...rows.map(({ question, right, labels, more }) => [
      question.type,
      textOf(question),
      question.difficulty,
      question.points,
      question.category,
      question.tags.join(','),
      ...[0, 1, 2, 3].map((i) => labels[i] ?? ''),
      right.join(';'),
      question.explanation ?? '',
      ...others.map((_, i) => labels[i + 4] ?? ''),
      ...(hasMore ? [more ? JSON.stringify(more) : ''] : []),
    ]),
  ])
}

/** A list that somebody pasted into the bank: JSON, or lines with the fields in their places. */
export function readPasted(text: string): QuestionDraft[] {
  const trimmed = text.trim()
  if (trimmed.startsWith('[')) {
    // Broken JSON throws to the caller here, unlike in readJsonQuestions, which returns it as a
    // problem.
    const list: unknown = JSON.parse(trimmed)
    return readList(list).map((entry) => {
      const each = readObject(entry)
      const content = isObject(each.content)
        ? (each.content as Record<string, Json>)
        : { text: readText(each.text, readText(each.content, '')) }
      return {
        type: readFilled(each.type) ?? 'multiple_choice',
        content,
        points: readNumber(each.points, 1),
        difficulty: readFilled(each.difficulty) ?? 'intermediate',
        category: readFilled(each.category) ?? 'general',
        tags: readList(each.tags).map(String),
        explanation: readFilled(each.explanation) ?? null,
        options: readList(each.options)
          .map(readObject)
          .map(({ label, is_correct }) => newOption(String(label ?? ''), is_correct === true)),
      }
    })
  }
  const rows = readCsv(trimmed, ',').filter((row) => row.some((cell) => cell.trim()))
  // A question may speak of types, too: only a first cell that says no more names the columns.
  const lines = rows[0]?.[0]?.trim().toLowerCase() === 'type' ? rows.slice(1) : rows
  return lines.map((row, i) => {
    // Goes by position: seven fields, then four cells for labels, then the right place in the
    // twelfth.
    const [type, content, points, difficulty, category, tags, explanation] = row
    const labels = row.slice(7, 11).filter((label) => label.trim())
    const right = row[11]?.trim() ?? ''
    const choices = { type: type?.trim() || 'multiple_choice', labels, right: right || '0' }
    // Only a place that was really typed is checked. The "0" put in for an empty cell would
    // otherwise fail for a question without options.
    if (right && !isPlace(choices))
      throw new Error(`Line ${i + 1}: “${right}” is no place of an answer.`)
    return {
      type: choices.type,
      content: { text: content ?? '' },
      points: Number(points) || 1,
      difficulty: difficulty?.trim() || 'intermediate',
      category: category?.trim() || 'general',
      tags: splitTags(tags ?? '', ';'),
      explanation: explanation || null,
      options: choicesOf(choices),
    }
  })
}
