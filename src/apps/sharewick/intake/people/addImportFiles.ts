import { callFunction } from '#core/data/functions.ts'
import { openTableFile } from '#core/tables/openTableFile.ts'
import { readObject } from '#lib/read.ts'
import { toBase64 } from '../extraction/readFile.ts'
import { buildPreviewRowsFromExtraction, type RosterPreviewRow } from './previewRows.ts'
import { type RosterSource, spreadsheetSource } from './rosterSource.ts'

/** A PDF or picture whose holders were read by AI. */
export interface DocumentSource {
  id: string
  fileName: string
  drafts: RosterPreviewRow[]
}

export const isTabular = (source: RosterSource | DocumentSource): source is RosterSource =>
  'mapping' in source

export const rosterFileKinds = '.csv,.xls,.xlsx,.xlsm,.pdf,image/*'

const mostBytes = 10 * 1024 * 1024

const isTable = ({ name, type }: File) =>
  /\.(csv|xlsx?|xlsm)$/i.test(name) ||
  type === 'text/csv' ||
  type.includes('sheet') ||
  type === 'application/vnd.ms-excel'

const isDocument = ({ type }: File) => type === 'application/pdf' || type.startsWith('image/')

export async function extractRosterFromDocument(
  file: File,
  companyId: string,
  classId: string,
  signal: AbortSignal,
): Promise<{ drafts: RosterPreviewRow[]; isCut: boolean }> {
  const body = {
    companyId,
    fileBase64: await toBase64(file),
    mimeType: file.type,
    fileName: file.name,
  }
  const answer = readObject(await callFunction('sharewick-extract-company', body, signal))
  if (typeof answer.error === 'string') throw new Error(answer.error)
  const drafts = buildPreviewRowsFromExtraction(answer.founders, file.name, classId)
  return { drafts, isCut: answer.warning === 'document_cut' }
}

/** Reads the files one after another. One that fails leaves the others alone. */
export async function addImportFiles(
  files: readonly File[],
  companyId: string,
  defaultClassId: string,
  signal: AbortSignal,
) {
  const sources: (RosterSource | DocumentSource)[] = []
  const problems: string[] = []
  for (const file of files) {
    if (signal.aborted) break
    const complain = (reason: string) => problems.push(`${file.name}: ${reason}`)
    try {
      if (file.size > mostBytes) complain('over 10 MB')
      else if (isTable(file)) {
        const source = spreadsheetSource(await openTableFile(file))
        if (source.rows.length > 0) sources.push(source)
        else complain('empty')
      } else if (isDocument(file)) {
        const { drafts, isCut } = await extractRosterFromDocument(
          file,
          companyId,
          defaultClassId,
          signal,
        )
        if (isCut) complain('too long to be read whole, its later pages are missing')
        if (drafts.length === 0) complain('no shareholders found')
        sources.push({ id: `ai-${file.name}-${Date.now()}`, fileName: file.name, drafts })
      } else complain('unsupported')
    } catch (error) {
      complain((error instanceof Error && error.message) || 'parse failed')
    }
  }
  return { sources, problems }
}
