/*
 * Turns candidates or results into rows of named cells and saves them as a CSV or XLSX file. Both
 * exports map their records and hand them to one shared function, which reports the export to the
 * database, builds the file and shows a toast.
 */
import { callDatabase } from '#core/data/functions.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { toast } from '#core/ui/toast.tsx'
import { writeCsv } from '#lib/csv.ts'
import { utcToday } from '#lib/day.ts'
import { writeTags } from '#lib/tagText.ts'
import type { AssessmentCandidate } from '../records/candidates.ts'
import type { AssessmentResult } from '../records/results.ts'

type Format = 'csv' | 'xlsx'
type Cells = Record<string, string | number>
type InWorkspace = { workspace_id: string }

/**
 * Written in the locale and time zone of whoever exports, so the same moment may fall on another
 * day for a colleague elsewhere. The day in the file's name is the UTC one.
 */
const localDay = (moment: string) => new Date(moment).toLocaleDateString()

type Noun = 'candidates' | 'results'

/**
 * The records only tell the workspace, taken from the first of them. The rows are what is written,
 * and must come from those same records.
 */
async function save(noun: Noun, records: readonly InWorkspace[], rows: Cells[], format: Format) {
  // Everything below reads the first record and the first row, so an empty list has to end here.
  if (rows.length === 0) return void toast.error(`No ${noun} to export`)
  // The log has it before the file does.
  await callDatabase('examora_exported', {
    p_workspace_id: records[0]!.workspace_id,
    p_what: noun,
    p_count: rows.length,
  })
  const name = `examora-${noun}-${utcToday()}.${format}`
  // The first row's keys are the headers, and for CSV the other rows are written by position. Each
  // row therefore needs the same keys in the same order.
  const headers = Object.keys(rows[0]!)
  if (format === 'csv') {
    saveTextFile(name, writeCsv([headers, ...rows.map((row) => Object.values(row))]))
    return void toast.success(`Exported ${rows.length} ${noun}`)
  }
  // Loaded on demand, so a CSV export never fetches the workbook writer.
  const { writeWorkbook } = await import('#lib/tables/writeWorkbook.ts')
  const sheet = {
    name: noun === 'candidates' ? 'Candidates' : 'Results',
    columns: headers.map((header) => ({ header, value: (row: Cells) => row[header] })),
    rows,
  }
  saveFile(name, await writeWorkbook([sheet]))
  toast.success(`Exported ${rows.length} ${noun} (XLSX)`)
}

/** Saves records as a file. What candidates typed is text there, and never a formula. */
export const useExamoraExport = () => ({
  exportCandidates: (candidates: readonly AssessmentCandidate[], format: Format = 'csv') =>
    save(
      'candidates',
      candidates,
      candidates.map(({ name, email, status, tags, notes, created_at }) => ({
        Name: name,
        Email: email,
        Status: status,
        Tags: writeTags(tags),
        Notes: notes ?? '',
        'Created At': localDay(created_at),
      })),
      format,
    ),
  exportResults: (results: readonly AssessmentResult[], format: Format = 'csv') =>
    save(
      'results',
      results,
      results.map((result) => ({
        Candidate: result.candidate_name,
        Email: result.candidate_email,
        Assessment: result.assessment_title,
        Score: result.total_score,
        'Max Score': result.max_score,
        Percentage: result.percentage === null ? '—' : `${result.percentage}%`,
        Passed: result.passed === null ? '—' : result.passed ? 'Yes' : 'No',
        'Completed At': result.completed_at ? localDay(result.completed_at) : '—',
      })),
      format,
    ),
})
