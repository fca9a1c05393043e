import { writeFigure } from '#core/ui/notation.ts'
import { writeCsv } from '#lib/csv.ts'
import type { Paper } from '#lib/papers/paper.ts'
import { type AuditLogEntry, auditColumns, hashRecipe } from '#lib/signing/auditLog.ts'
import { writeWorkbook } from '#lib/tables/writeWorkbook.ts'

export type AuditFormat = 'csv' | 'xlsx' | 'pdf' | 'json'

export interface AuditExport {
  workspace: string
  /** "Last 30 Days". */
  period: string
  /** When the file was made, as an ISO text. */
  madeAt: string
  /** The ids of those that are shown. */
  columns: readonly string[]
  /** The whole period, the oldest first. */
  entries: readonly AuditLogEntry[]
  /** What checking all hashes has found. */
  finding: string
}

export interface AuditFile {
  file: Blob
  /** Letters that the fonts of a PDF lack. */
  unwritten?: string[]
}

const columnsOf = ({ columns }: AuditExport) =>
  auditColumns.filter(({ id }) => columns.includes(id))

/** The history of a period as a file. Times are in UTC, to the microsecond that the hashes were made of. */
export async function writeAuditFile(format: AuditFormat, log: AuditExport): Promise<AuditFile> {
  const columns = columnsOf(log)
  const { entries } = log
  if (format === 'json') {
    const text = JSON.stringify(auditJson(log), null, 2)
    return { file: new Blob([text], { type: 'application/json' }) }
  }
  if (format === 'csv') {
    const rows = entries.map((entry) => columns.map(({ value }) => value(entry)))
    const text = writeCsv([columns.map(({ label }) => label), ...rows], {
      byteOrderMark: true,
      lineEnd: '\r\n',
    })
    return { file: new Blob([text], { type: 'text/csv;charset=utf-8' }) }
  }
  if (format === 'pdf') {
    const { writePdf } = await import('#lib/papers/writePdf.ts')
    const { bytes, unwritten } = await writePdf(auditPaper(log))
    return { file: new Blob([bytes as BlobPart], { type: 'application/pdf' }), unwritten }
  }
  const file = await writeWorkbook([
    {
      name: 'Audit trail',
      above: [`Audit trail of ${log.workspace}`, ...factsOf(log)],
      columns: columns.map(({ label, value }) => ({
        header: label,
        value: (entry: unknown) => value(entry as AuditLogEntry),
      })),
      rows: entries,
    },
  ])
  return { file }
}

const factsOf = ({ period, madeAt, entries, finding }: AuditExport) => [
  `${period}, ${writeFigure(entries.length)} events, exported ${madeAt}. Times are in UTC.`,
  finding,
]

function auditJson(log: AuditExport) {
  const columns = columnsOf(log)
  const hasHash = log.columns.includes('hash')
  return {
    workspace: log.workspace,
    period: log.period,
    exported_at: log.madeAt,
    event_count: log.entries.length,
    finding: log.finding,
    ...(hasHash && { hashes: hashRecipe }),
    events: log.entries.map((entry) => ({
      ...Object.fromEntries(columns.map(({ id, value }) => [id, value(entry)])),
      // What the hash of the event was made of, so that it can be worked out without this system.
      ...(hasHash && {
        sealed: {
          timestamp: entry.at,
          document_id: entry.document_id,
          signer_id: entry.signer_id,
          action: entry.action,
          details_hash: entry.details_hash,
          previous_hash: entry.previous_hash,
        },
      }),
    })),
  }
}

/** In millimetres; the other columns share what is left. A time stands in one line, a hash in two or three. */
const widthsOf = (count: number): Record<string, number> => ({
  timestamp: 49,
  action: 24,
  ip: 24,
  geo: 26,
  ...(count > 7 ? { document: 30, hash: 45 } : { hash: 64 }),
})

function auditPaper(log: AuditExport): Paper {
  const title = `Audit trail of ${log.workspace}`
  const columns = columnsOf(log)
  const widths = widthsOf(columns.length)
  const hasHash = log.columns.includes('hash')
  return {
    title,
    face: 'sans',
    isLandscape: true,
    margin: 14,
    header: { start: title, end: log.period },
    blocks: [
      { kind: 'heading', level: 1, text: title },
      ...factsOf(log).map((text) => ({ kind: 'paragraph' as const, text })),
      {
        kind: 'table',
        columns: columns.map(({ id, label }) => ({ title: label, width: widths[id] })),
        rows: log.entries.map((entry) => columns.map(({ value }) => value(entry))),
      },
      ...(hasHash
        ? [
            { kind: 'heading' as const, level: 2 as const, text: 'How the hashes are made' },
            ...hashRecipe.map((text) => ({ kind: 'paragraph' as const, text, small: true })),
          ]
        : []),
    ],
  }
}
