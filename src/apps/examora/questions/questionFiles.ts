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
  problems: string[]
}

const header =
  'type,content,difficulty,points,category,tags,option_a,option_b,option_c,option_d,correct_index,explanation'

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

const splitTags = (text: string, mark: string) =>
  text
    .split(mark)
    .map((tag) => tag.trim())
    .filter(Boolean)

/** The fields of one line: commas within quotes belong to their field. */
export function splitCsvLine(line: string): string[] {
  const fields = ['']
  let isQuoted = false
  for (let i = 0; i < line.length; i += 1) {
    const letter = line[i]!
    if (letter === '"' && isQuoted && line[i + 1] === '"') {
      fields[fields.length - 1] += '"'
      i += 1
    } else if (letter === '"') isQuoted = !isQuoted
    else if (letter === ',' && !isQuoted) fields.push('')
    else fields[fields.length - 1] += letter
  }
  return fields
}

interface Choices {
  type: string
  labels: readonly string[]
  /** What stands where the right one's place should: a number, or nothing. */
  right: string
}

/** Never guesses which answer is right: without one, the question waits for it. */
function choicesOf({ type, labels, right }: Choices): QuestionDraft['options'] {
  const texts =
    type === 'true_false' && labels.length === 0
      ? optionsFor('true_false').map(({ label }) => label)
      : labels
  const place = /^\d+$/.test(right.trim()) ? Number(right) : -1
  return texts.map((label, i) => newOption(label, i === place))
}

const isPlace = (right: string, count: number) =>
  !right.trim() || (/^\d+$/.test(right.trim()) && Number(right) < count)

/** A question file, by the names of its columns. */
export function readQuestionFile(name: string, text: string): ReadList {
  if (name.toLowerCase().endsWith('.json')) return readJsonQuestions(text)
  const [first = [], ...rows] = readCsv(text)
  const columns = first.map((cell) => cell.trim().toLowerCase())
  if (!columns.includes('type') || !columns.includes('content')) {
    return { drafts: [], problems: [`The first line has to name the columns: ${header}`] }
  }
  const problems: string[] = []
  const drafts = rows.flatMap((row, i) => {
    const cell = (column: string) => row[columns.indexOf(column)]?.trim() ?? ''
    const labels = ['a', 'b', 'c', 'd'].map((letter) => cell(`option_${letter}`)).filter(Boolean)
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
    if (typeof found !== 'string') return [found]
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

function checked(found: Found): QuestionDraft | string {
  const { type, text, difficulty, points, category, tags, explanation, labels, right } = found
  if (!Object.hasOwn(questionTypes, type)) return `there is no type “${type}”`
  if (!text) return 'it has no question'
  if (difficulty && !Object.hasOwn(difficultyLevels, difficulty))
    return `there is no difficulty “${difficulty}”`
  if (!(points >= 0)) return 'its points are no number'
  if (!isPlace(right, Math.max(labels.length, type === 'true_false' ? 2 : 0)))
    return `“${right}” is no place of an answer`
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
    if (typeof found !== 'string') return [found]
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
    const right = question.options.findIndex(({ is_correct }) => is_correct)
    return { question, right, labels: question.options.map(({ label }) => label) }
  })
  if (format === 'json') {
    const list = rows.map(({ question, right, labels }) => ({
      type: question.type,
      content: textOf(question),
      difficulty: question.difficulty,
      points: question.points,
      category: question.category,
      tags: question.tags,
      options: labels,
      ...(right >= 0 && { correctIndex: right }),
      explanation: question.explanation ?? '',
    }))
    return JSON.stringify(list, null, 2)
  }
  return writeCsv([
    header.split(','),
    ...rows.map(({ question, right, labels }) => [
      question.type,
      textOf(question),
      question.difficulty,
      question.points,
      question.category,
      question.tags.join(','),
      ...[0, 1, 2, 3].map((i) => labels[i] ?? ''),
      right >= 0 ? right : '',
      question.explanation ?? '',
    ]),
  ])
}

/** A list that somebody pasted into the bank: JSON, or lines with the fields in their places. */
export function readPasted(text: string): QuestionDraft[] {
  const trimmed = text.trim()
  if (trimmed.startsWith('[')) {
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
    const [type, content, points, difficulty, category, tags, explanation] = row
    const labels = row.slice(7, 11).filter((label) => label.trim())
    const right = row[11]?.trim() ?? ''
    if (!isPlace(right, labels.length))
      throw new Error(`Line ${i + 1}: “${right}” is no place of an answer.`)
    return {
      type: type?.trim() || 'multiple_choice',
      content: { text: content ?? '' },
      points: Number(points) || 1,
      difficulty: difficulty?.trim() || 'intermediate',
      category: category?.trim() || 'general',
      tags: splitTags(tags ?? '', ';'),
      explanation: explanation || null,
      options: choicesOf({ type: type?.trim() ?? '', labels, right: right || '0' }),
    }
  })
}
