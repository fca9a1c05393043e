/*
 * Reads the rows of an export page by page, turns them into CSV or JSON and uploads the text in
 * numbered pieces that form one document when joined in order. The place reached and the running
 * counts travel in the payload, so a later call continues where this one stopped. Undefined means
 * there is nothing to continue, also after a failure, which is noted in the export's row.
 */
import { type CsvCell, writeCsv } from '#lib/csv.ts'
import { type ExportType, exportTypes } from '#lib/marketing/exports.ts'
import { readNumber, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'

const slice = 1000
/** Characters of a piece. Whoever downloads a long list would wait for thousands of small ones. */
const pieceLength = 4_000_000

/**
 * Writes an export into the file store, piece by piece, so that no list is too long for it. Gives where to go on when
 * the time is up: other work waits for this to end.
 */
export async function writeExport(
  host: FunctionHost,
  payload: unknown,
  time = 20_000,
): Promise<object | undefined> {
  const end = Date.now() + time
  const begun = readObject(payload)
  const id = readText(begun.export_id, '')
  const db = asService(host)
  const row = dataOf(await db.from('heraldo_exports').select().eq('id', id).maybeSingle())
  // Deleted meanwhile, or written already.
  if (!row || row.status === 'completed') return undefined
  const keep = async (values: object) =>
    void dataOf(await db.from('heraldo_exports').update(values).eq('id', id).select('id'))
  const { columns } = exportTypes[row.export_type as ExportType]
  const isCsv = row.format === 'csv'
  let parts = readNumber(begun.parts, 0)
  let size = readNumber(begun.size, 0)
  let total = readNumber(begun.total, 0)
  let waiting = ''
  // Collects text until a piece is full or the last one is due. Nothing is uploaded when no text
  // waits, so an empty CSV export has no pieces.
  const store = async (text: string, isLast = false) => {
    waiting += text
    if (waiting === '' || (waiting.length < pieceLength && !isLast)) return
    parts += 1
    const file = new Blob([waiting], { type: 'text/plain' })
    waiting = ''
    // Counted in bytes, unlike the length of a piece: “é” is one character but two bytes.
    size += file.size
    const path = `${row.workspace_id}/${id}/${parts}`
    dataOf(await db.storage.from('heraldo-exports').upload(path, file, { upsert: true }))
  }
  // Must run before total grows, since a total of 0 is what calls for the CSV header or the
  // opening bracket.
  const write = (items: Record<string, unknown>[]) => {
    const records = items.map((item) => columns.map((column) => [column, item[column]] as const))
    if (!isCsv) {
      const list = JSON.stringify(
        records.map((each) => Object.fromEntries(each)),
        null,
        2,
      )
      // Cuts the brackets and their line breaks off each page, so that all pages form one array.
      return (total === 0 ? '[\n' : ',\n') + list.slice(2, -2)
    }
    const lines = writeCsv(records.map((each) => each.map(([, value]) => value as CsvCell)))
    return total === 0 ? `${columns.join(',')}\n${lines}` : `\n${lines}`
  }

  try {
    await keep({ status: 'processing' })
    let p_after = readText(begun.after, '')
    for (;;) {
      const rows = dataOf(await db.rpc('heraldo_export_rows', { p_id: id, p_after, p_most: slice }))
      const last = rows.at(-1)
      if (!last) break
      await store(write(rows.map(({ item }) => readObject(item))))
      total += rows.length
      p_after = last.place
      // Checked after a page is stored, so even a call without time left gets one page further.
      if (Date.now() >= end) {
        // Waiting text isn't part of the payload and would be lost, so it is uploaded even when
        // short.
        await store('', true)
        return { export_id: id, after: p_after, parts, size, total }
      }
    }
    await store(isCsv ? '' : total === 0 ? '[]' : '\n]', true)
    await keep({
      status: 'completed',
      parts,
      total_rows: total,
      file_size: size,
      file_name: `${row.export_type}-${row.created_at.slice(0, 10)}.${row.format}`,
      completed_at: new Date().toISOString(),
    })
  } catch (error) {
    await keep({
      status: 'failed',
      error_message: error instanceof Error ? error.message : String(error),
    })
  }
  return undefined
}
