import { createHash } from 'node:crypto'
import {
  buildReconciliationWorkbook,
  workbookType,
} from '#lib/banking/reconcile/buildReconciliationWorkbook.ts'
import { buildReconciliationPaper } from '#lib/banking/reconcile/reconciliationPaper.ts'
import { readReconciliationReport } from '#lib/banking/reconcile/reconciliationReport.ts'
import { writePdf } from '#lib/papers/writePdf.ts'
import { readObject, readText } from '#lib/read.ts'
import { paperFormats } from '#lib/trade/papers/buildTradePaper.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { objectStoreOf } from '../files/objectStoreOf.ts'
import { presign } from '../files/presign.ts'
import type { FunctionHost } from '../host.ts'
import { paperLogo } from './tradePaper.ts'

export const digestOf = (bytes: Uint8Array): string =>
  createHash('sha256').update(bytes).digest('hex')

export const archivePath = (workspaceId: string, reportId: string, kind: 'pdf' | 'xlsx') =>
  `${workspaceId}/fiscora/reconciliations/${reportId}/report.${kind}`

/** Stores a file where people may read it but never write, and tells its address, digest and size. */
async function store(host: FunctionHost, path: string, bytes: Uint8Array, contentType: string) {
  const place = objectStoreOf(host)
  const url = presign(place, { method: 'PUT', path, expiresIn: 120, contentType })
  const answer = await host.fetch(url, {
    method: 'PUT',
    body: bytes as BodyInit,
    headers: { 'content-type': contentType },
  })
  if (!answer.ok) throw new Error(`The file store answered ${answer.status}.`)
  return { url: `${place.url}/${path}`, sha256: digestOf(bytes), size: bytes.length }
}

/**
 * Writes a sealed report's workbook and PDF from its sealed rows and keeps what their digests are. Rows that
 * aren't those that were signed make no archive.
 */
export async function archiveReconciliation(host: FunctionHost, reportId: string): Promise<void> {
  const db = asService(host)
  const data = dataOf(await db.rpc('ledgra_reconciliation_model', { p_report_id: reportId }))
  const { intact, company: stored } = readObject(data)
  const company = readObject(stored)
  const model = { ...readReconciliationReport(data), language: 'en' }
  if (!intact || !model.header.seal_hash) {
    throw new Error('The signed lines were changed, so no archive is made of them.')
  }
  const workspaceId = readText(company.workspace_id, '')
  const [workbook, pdf] = await Promise.all([
    buildReconciliationWorkbook(model),
    paperLogo(host, { company }).then((logo) =>
      writePdf(buildReconciliationPaper(model, paperFormats(company.settings, 'en'), logo)),
    ),
  ])
  const [excel, paper] = await Promise.all([
    store(host, archivePath(workspaceId, reportId, 'xlsx'), workbook.bytes, workbookType),
    store(host, archivePath(workspaceId, reportId, 'pdf'), pdf.bytes, 'application/pdf'),
  ])
  dataOf(
    await db
      .from('ledgra_reconciliation_reports')
      .update({
        excel_url: excel.url,
        excel_sha256: excel.sha256,
        excel_size_bytes: excel.size,
        pdf_url: paper.url,
        pdf_sha256: paper.sha256,
        pdf_size_bytes: paper.size,
        archived_at: new Date().toISOString(),
      })
      .eq('id', reportId)
      // It may have been opened again meanwhile.
      .eq('seal_hash', model.header.seal_hash),
  )
}
