/*
 * Turns responses into CSV text and hands it on to be saved as a file. The visible columns are
 * split into facts about the response and questions. Each row then fetches the questions of its
 * own version, so an answer to an older version is read with that version's rows and options. Head
 * and rows are built from the same two lists, which keeps labels and cells in step.
 */
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { writeMoment } from '#core/ui/notation.ts'
import { writeCsv } from '#lib/csv.ts'
import { matrixText } from '#lib/forms/answerText.ts'
import type { FormQuestion } from '#lib/forms/form.ts'
import { answerTo, respondentName } from '#lib/forms/respondentName.ts'
import { isObject, readObject } from '#lib/read.ts'
import type { FormResponse } from '../records/responses.ts'

export interface ResponseColumn {
  id: string
  label: string
  visible: boolean
  /** The others are known by their ids. */
  type?: 'question'
}

const fixed = [
  { id: 'response_time', label: 'Response Time' },
  { id: 'response_type', label: 'Type' },
  { id: 'device_type', label: 'Device' },
]

function cellOf(answer: unknown, question: FormQuestion | undefined): string {
  // The order of these checks matters: a signature is only noted as Signed, whatever it holds, and
  // arrays are joined before objects are considered, so ['a', 'b'] becomes a; b.
  if (!question || answer === undefined || answer === null) return ''
  if (question.type === 'signature') return 'Signed'
  if (Array.isArray(answer)) return answer.map(String).join('; ')
  if (!isObject(answer)) return String(answer)
  return question.type === 'matrix' ? matrixText(answer, question) : JSON.stringify(answer)
}

/** A file of these answers, each read with the questions that it was given to. */
export function responsesCsv(
  rows: readonly FormResponse[],
  columns: readonly ResponseColumn[],
  askedIn: (versionId: string) => readonly FormQuestion[],
): string {
  const shown = columns.filter(({ visible }) => visible)
  // Filtering fixed and not shown gives the file the order and labels of fixed: columns passed as
  // Device, Type still come out as Type, Device.
  const facts = fixed.filter(({ id }) => shown.some((column) => column.id === id))
  const asked = shown.filter(({ type }) => type === 'question')
  const lines = rows.map((row) => {
    const questions = askedIn(row.version_id)
    const answers = readObject(row.answers)
    // The keys must match the ids in fixed, because facts are looked up here by id.
    const known: Record<string, string> = {
      response_time: writeMoment(row.submitted_at),
      response_type: row.partial ? 'Partial' : 'Completed',
      device_type: row.device || 'Unknown',
    }
    return [
      respondentName({ answers, metadata: row.metadata }, questions),
      ...facts.map(({ id }) => known[id]),
      ...asked.map(({ id }) => {
        // Undefined when this row's version did not have the question. The cell then stays empty,
        // but still holds its place in the line.
        const question = questions.find((each) => each.id === id)
        return cellOf(question && answerTo(answers, question), question)
      }),
    ]
  })
  const head = [
    'Respondent',
    ...facts.map(({ label }) => label),
    ...asked.map(({ label }) => label),
  ]
  return writeCsv([head, ...lines], { quoteAll: true })
}

export function exportResponsesCsv(
  rows: readonly FormResponse[],
  columns: readonly ResponseColumn[],
  askedIn: (versionId: string) => readonly FormQuestion[],
  name = 'responses',
): void {
  // Without rows no file is saved, not even one with only a head.
  if (rows.length === 0) return
  saveTextFile(`${name}.csv`, responsesCsv(rows, columns, askedIn), 'text/csv')
}
