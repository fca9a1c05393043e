import { Buffer } from 'node:buffer'
import { readWholeLog } from '#lib/signing/auditLog.ts'
import { readFigures } from '#lib/signing/figures.ts'
import type { Period } from '#lib/signing/periods.ts'
import { makeReport, readReportSettings } from '#lib/signing/reports/makeReport.ts'
import {
  type ReportAgreement,
  type ReportSource,
  reportAgreementColumns,
  reportTypes,
  writeReport,
} from '#lib/signing/reports/report.ts'
import { fileNamePart } from '#lib/text.ts'
import { asService, type Client } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'

/** Makes a saved report of this moment and mails it to one of its readers. */
export async function mailReport(
  host: FunctionHost,
  reportId: string,
  email: string,
): Promise<void> {
  const db = asService(host)
  const [report, readers] = await Promise.all([
    db
      .from('inkseal_reports')
      .select('name, kind, settings, workspace_id')
      .eq('id', reportId)
      .maybeSingle(),
    db.rpc('inkseal_report_readers', { p_report_id: reportId }),
  ])
  if (report.error ?? readers.error) throw report.error ?? readers.error
  // Deleted, or not for this person any more, since the work was planned.
  if (!report.data || !readers.data?.includes(email)) return

  const { name, kind, workspace_id } = report.data
  const settings = readReportSettings(report.data.settings)
  const made = await makeReport({ name, kind }, settings, sourceOf(db, workspace_id), new Date())
  const bytes = await writeReport(made, settings.format)
  await host.sendMail({
    ...letter({
      from: 'Inkseal',
      to: email,
      subject: name,
      heading: name,
      paragraphs: [`${made.about}. The report is attached.`],
      button: {
        label: 'Open the reports',
        link: `${requiredEnv(host, 'PAGE_URL')}/inkseal/reports`,
      },
      note: 'You get this because a colleague has chosen you as a reader of this report.',
    }),
    attachments: [
      {
        filename: `${fileNamePart(name) || 'report'}.${settings.format}`,
        contentType: reportTypes[settings.format],
        content: Buffer.from(bytes).toString('base64'),
        encoding: 'base64',
      },
    ],
  })
}

/** What whoever gets the report may read: everything in a workspace but personal papers. */
const sourceOf = (db: Client, workspaceId: string): ReportSource => {
  const between = ({ from, to }: Period) => ({
    p_workspace_id: workspaceId,
    p_from: from.toISOString(),
    p_to: to.toISOString(),
  })
  return {
    async figures(period) {
      const data = dataOf(await db.rpc('inkseal_figures', between(period)))
      return readFigures(data)
    },
    log: (period) =>
      readWholeLog(async (p_after) => {
        const data = dataOf(await db.rpc('inkseal_audit_log', { ...between(period), p_after }))
        return data
      }),
    async agreements({ from, to }) {
      const all: ReportAgreement[] = []
      for (;;) {
        const data = dataOf(
          await db
            .from('inkseal_documents')
            .select(reportAgreementColumns)
            .match({ workspace_id: workspaceId, is_personal: false })
            .gte('created_at', from.toISOString())
            .lt('created_at', to.toISOString())
            .order('created_at')
            .order('id')
            .range(all.length, all.length + 999),
        )
        all.push(...data)
        if (data.length < 1000) return all
      }
    },
  }
}
