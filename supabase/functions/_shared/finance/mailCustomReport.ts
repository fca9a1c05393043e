import type { Database } from '#lib/database.generated.ts'
import { readLocaleSettings } from '#lib/ledger/localeSettings.ts'
import { writeMoney } from '#lib/notation.ts'
import { readObject, readText } from '#lib/read.ts'
import {
  aggregateCustomReport,
  describeCustomReport,
  normalizeCustomReport,
  type ReportRecord,
  sourceOf,
} from '#lib/reports/customReport.ts'
import { customReportBook } from '#lib/reports/customReportBook.ts'
import { resolveReportPeriod } from '#lib/reports/period.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { mailWorkbook } from './mailWorkbook.ts'

type CustomReports = Database['public']['Tables']['ledgra_custom_reports']

/** Makes a saved report of this moment and mails it to its reader, once for each time it is due. */
export async function mailCustomReport(payload: unknown, host: FunctionHost): Promise<void> {
  const { report_id, run_at } = readObject(payload)
  const run = { p_report_id: readText(report_id, ''), p_run_at: readText(run_at, '') }
  const db = asService(host)
  const begun = dataOf(await db.rpc('ledgra_begin_report', run))
  const [report] = begun
  if (!report) return

  const note = async (outcome: CustomReports['Update']) => {
    dataOf(
      await db
        .from('ledgra_custom_reports')
        .update(outcome)
        .eq('id', report.id)
        .eq('pending_run_at', run.p_run_at),
    )
  }
  let isSent: boolean
  try {
    isSent = await send(report, host)
  } catch (error) {
    // It is tried again, and until then the list says why nothing came.
    await note({ last_error: `Not sent: ${readText(readObject(error).message, String(error))}` })
    throw error
  }
  await note({
    pending_run_at: null,
    ...(isSent
      ? { last_sent_at: new Date().toISOString(), last_error: null }
      : { last_error: 'Not sent: no mail server is set up.' }),
  })
}

/** Whether there was a server to send it. */
async function send(report: CustomReports['Row'], host: FunctionHost): Promise<boolean> {
  const db = asService(host)
  const company = dataOf(
    await db
      .from('ledgra_companies')
      .select('id, workspace_id, name, legal_name, base_currency, settings')
      .eq('id', report.company_id)
      .single(),
  )
  const { name, legal_name, base_currency: currency, settings } = company
  const locale = readLocaleSettings(readObject(settings).locale)

  const config = normalizeCustomReport({ ...readObject(report.config), name: report.name })
  const { from, to } = sourceOf(config.source).isDated
    ? resolveReportPeriod(config, nowIn(locale.timezone))
    : {}
  const records = dataOf(
    await db.rpc('ledgra_report_records', {
      p_company_id: report.company_id,
      p_source: config.source,
      ...(from && { p_from: from }),
      ...(to && { p_to: to }),
      p_statuses: config.statuses,
      p_include_inactive: config.includeInactive,
      p_include_unposted: config.includeUnposted,
    }),
  )
  const result = aggregateCustomReport(records as unknown as ReportRecord[], config)
  const { measure, total } = result
  const sum = measure.isMoney ? writeMoney(total, currency, locale) : total.toLocaleString('en-US')
  return mailWorkbook(host, {
    to: report.email.trim(),
    sender: report.created_by,
    company: company,
    place: `custom/${report.id}`,
    paragraphs: [`${describeCustomReport(config)}.`, `${measure.label}: ${sum}`],
    book: { ...customReportBook(config, result), company: legal_name || name, currency },
  })
}

/** A moment whose own day and month are those of a time zone: a Monday's report is of that Monday. */
const nowIn = (timeZone: string) =>
  new Date(new Date().toLocaleString('sv-SE', { timeZone }).replace(' ', 'T'))
