import { useQuery } from '@tanstack/react-query'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { PaperPreview } from '#core/papers/PaperPreview.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Skeleton } from '#core/ui/Skeleton.tsx'
import { buildReconciliationPaper } from '#lib/banking/reconcile/reconciliationPaper.ts'
import { readReconciliationReport } from '#lib/banking/reconcile/reconciliationReport.ts'
import { paperFormats } from '#lib/trade/papers/buildTradePaper.ts'
import { pickDocumentLanguage } from '#lib/trade/papers/paperTexts.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { inlineLogo } from '../../trade/papers/inlineLogo.ts'

/** Everything that a report's documents tell. */
export const reportModel = (reportId: string) =>
  tableQuery({
    key: ['fiscora-recon-reports', 'model', reportId],
    tables: ['ledgra_reconciliation_reports', 'ledgra_bank_transactions'],
    read: async () => {
      const model = readReconciliationReport(
        await callDatabase('ledgra_reconciliation_model', { p_report_id: reportId }),
      )
      return { ...model, logo: await inlineLogo(model.company.logo_url) }
    },
  })

type ReportModel = ReturnType<typeof readReconciliationReport> & { logo?: Uint8Array }

/** The same paper that is archived, in the company's language. */
export function reportPaper({ logo, ...model }: ReportModel, settings: unknown) {
  const formats = paperFormats(settings, pickDocumentLanguage(model.language))
  return buildReconciliationPaper(model, formats, logo)
}

interface ReportDialogProps {
  reportId: string
  title: string
  commands: readonly Command[]
  onClose: () => void
}

/** The report as it reads on paper, with what can be done with it. */
export function ReportDialog({ reportId, title, commands, onClose }: ReportDialogProps) {
  const company = useActiveCompany()
  const query = useQuery(reportModel(reportId))
  return (
    <Dialog open onOpenChange={onClose} title={title} size="lg" isLive>
      <DialogBody>
        <QueryView query={query} loading={<Skeleton className="h-[60dvh] w-full" />}>
          {(model) => (
            <PaperPreview paper={reportPaper(model, company?.settings)} className="h-[60dvh]" />
          )}
        </QueryView>
      </DialogBody>
      <DialogFooter className="flex-wrap">
        {commands.map((command) => (
          <CommandButton key={command.id} command={command} size="sm" />
        ))}
      </DialogFooter>
    </Dialog>
  )
}
