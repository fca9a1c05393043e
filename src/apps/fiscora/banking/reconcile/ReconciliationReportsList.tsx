import { useQuery } from '@tanstack/react-query'
import {
  FileCheck2,
  FileSpreadsheet,
  FileText,
  LockOpen,
  Printer,
  ScanSearch,
  ShieldCheck,
  SquareCheckBig,
} from 'lucide-react'
import { useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { queryClient } from '#core/data/queries.ts'
import { invokePresign } from '#core/files/invokePresign.ts'
import { openFile } from '#core/files/openFile.ts'
import { saveFile } from '#core/files/saveFile.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { printPaper } from '#core/papers/printPaper.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { hasMismatch } from '#lib/banking/reconcile/archiveCheck.ts'
import {
  buildReconciliationWorkbook,
  workbookType,
} from '#lib/banking/reconcile/buildReconciliationWorkbook.ts'
import { reconciliationReportLabel } from '#lib/banking/reconcile/reconciliationReport.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'
import { financeToast } from '../../kit/financeToast.ts'
import { bankAccounts } from '../../trade/choices.ts'
import { tellFailure } from '../tellFailure.ts'
import { unsettledReports } from './alerts/archiveAlerts.ts'
import { RecentArchiveAlerts } from './alerts/RecentArchiveAlerts.tsx'
import { ArchiveSweepDialog } from './archive/ArchiveSweepDialog.tsx'
import { type SweepResult, sweepReconciliationArchives } from './archive/sweepArchives.ts'
import { VerificationHistoryPopover } from './archive/VerificationHistoryPopover.tsx'
import { ReopenReport } from './ReopenReport.tsx'
import { ReportDialog, reportModel, reportPaper } from './ReportDialog.tsx'
import {
  changedReports,
  type ReconciliationReport,
  reconciliationReports,
  reconciliationSignoffs,
  verifyArchives,
} from './reconciliationReports.ts'

const liveTables = ['ledgra_reconciliation_reports'] as const

const labelOf = ({ id, period_end, report_number }: ReconciliationReport) =>
  reconciliationReportLabel(id, period_end, report_number)

/** For a command: a failure is told with its own message, or with this one. */
const trying = (fallback: string, work: () => Promise<unknown>) => () =>
  work().catch((error: Error) => tellFailure(error.message ? error : new Error(fallback)))

/** The months that were signed, with their archives and whether those are still what was signed. */
export default function ReconciliationReportsList() {
  const { companyId, setSelectedBankAccountId } = useCompanyContext()
  const { open: openPlace } = useFrame()
  const company = useActiveCompany()
  const formats = useFinanceFormats()
  const canEdit = useMay('banking.edit')
  const query = useQuery(reconciliationReports(companyId))
  // The server archives a month soon after it was signed.
  useLiveRows(liveTables, 'company_id', companyId)
  const signoffs = useQuery(reconciliationSignoffs(companyId)).data
  const unsettled = useQuery(unsettledReports(companyId)).data
  const changed = useQuery(changedReports(companyId)).data
  const banks = bankAccounts.useList(companyId).rows
  const [shown, setShown] = useState<ReconciliationReport>()
  const [reopened, setReopened] = useState<{ id: string; label: string }>()
  const [sweep, setSweep] = useState<{ result?: SweepResult; isRunning: boolean }>()
  const [isReArchiving, setIsReArchiving] = useState(false)

  const bankOf = ({ bank_account_id }: ReconciliationReport) =>
    banks.find(({ id }) => id === bank_account_id)
  const signoffOf = (report: ReconciliationReport) =>
    signoffs?.find(({ report_id }) => report_id === report.id)
  const period = ({ period_start, period_end }: ReconciliationReport) =>
    `${formats.day(period_start)} – ${formats.day(period_end)}`

  const runSweep = async () => {
    setSweep((now) => ({ ...now, isRunning: true }))
    try {
      const result = await sweepReconciliationArchives(
        companyId!,
        query.data ?? [],
        (report) => `${labelOf(report)} · ${period(report)} · ${bankOf(report)?.account_name}`,
      )
      setSweep((now) => now && { result, isRunning: false })
    } catch (error) {
      tellFailure(error)
      setSweep((now) => now && { ...now, isRunning: false })
    }
  }
  const reArchive = async (reportId: string) => {
    setIsReArchiving(true)
    try {
      const [check] = await verifyArchives([reportId], { autoHeal: true, force: true })
      if (check?.healError) throw new Error(check.healError)
      financeToast.success('Archived again from the sealed lines')
      await runSweep()
    } catch (error) {
      tellFailure(error)
    } finally {
      setIsReArchiving(false)
    }
  }

  const commandsOf = (report: ReconciliationReport): Command[] => {
    const isSealed = report.status === 'signed_off'
    const statement = signoffOf(report)?.statement_file_s3_key
    const model = () => queryClient.fetchQuery(reportModel(report.id))
    return [
      ...(isSealed
        ? []
        : [
            {
              id: `reconciliation.again.${report.id}`,
              label: 'Reconcile again',
              icon: SquareCheckBig,
              run: () => {
                setSelectedBankAccountId(report.bank_account_id)
                openPlace('reconciliation/match')
              },
            },
          ]),
      {
        id: `reconciliation.workbook.${report.id}`,
        label: 'Workbook',
        icon: FileSpreadsheet,
        run: trying('Could not export the workbook', async () => {
          const { bytes, filename } = await buildReconciliationWorkbook(await model())
          saveFile(filename, new Blob([bytes as BlobPart], { type: workbookType }))
        }),
      },
      {
        id: `reconciliation.pdf.${report.id}`,
        label: 'Archived PDF',
        icon: FileText,
        available: report.pdf_url !== null,
        run: () => openFile(report.pdf_url!),
      },
      ...(statement
        ? [
            {
              id: `reconciliation.statement.${report.id}`,
              label: 'Bank’s statement',
              icon: FileCheck2,
              run: trying('Could not open statement file', async () => {
                const { signedUrl } = await invokePresign('download', { key: statement })
                if (!signedUrl) throw new Error('No signed URL returned')
                window.open(signedUrl, '_blank', 'noopener,noreferrer')
              }),
            },
          ]
        : []),
      {
        // One at a time: its id is the same for all reports.
        id: 'reconciliation.print',
        label: 'Print',
        icon: Printer,
        run: trying('Could not render the reconciliation PDF', async () =>
          printPaper(reportPaper(await model(), company?.settings)),
        ),
      },
      {
        id: `reconciliation.verify.${report.id}`,
        label: 'Verify',
        icon: ShieldCheck,
        available: isSealed,
        run: trying('The report could not be verified', async () => {
          const [check] = await verifyArchives([report.id])
          if (!check) throw new Error('Report not found')
          if (hasMismatch(check)) {
            financeToast.error(`${labelOf(report)} isn’t what was signed any more`, {
              description: 'What was found stands under Alerts.',
            })
          } else if (check.status === 'ok') {
            financeToast.success(`${labelOf(report)} and its archive are as they were signed`)
          } else financeToast.warn(`${labelOf(report)} has no complete archive yet`)
        }),
      },
      {
        id: `reconciliation.reopen.${report.id}`,
        label: 'Reopen',
        icon: LockOpen,
        available: isSealed,
        run: () =>
          setReopened({
            id: report.id,
            label: `${labelOf(report)} (${bankOf(report)?.account_name})`,
          }),
      },
    ]
  }

  const columns: Column<ReconciliationReport>[] = [
    { id: 'number', header: 'Report', width: 100, sort: labelOf, cell: labelOf },
    {
      id: 'status',
      header: 'Status',
      width: 110,
      sort: ({ status }) => status,
      cell: ({ id, status, archived_at }) =>
        status === 'draft' ? (
          <StatusBadge tone="warning">Open again</StatusBadge>
        ) : changed?.includes(id) ? (
          <span title="It isn’t what was signed. Its verification history tells more.">
            <StatusBadge tone="destructive">Changed</StatusBadge>
          </span>
        ) : unsettled?.some(({ report_id }) => report_id === id) ? (
          <span title="An alert about this month isn’t settled yet.">
            <StatusBadge tone="destructive">See alert</StatusBadge>
          </span>
        ) : archived_at ? (
          <StatusBadge tone="success">Sealed</StatusBadge>
        ) : (
          <span title="Its archive is made in the next minutes.">
            <StatusBadge>Archiving</StatusBadge>
          </span>
        ),
    },
    {
      id: 'account',
      header: 'Bank account',
      sort: (report) => bankOf(report)?.account_name,
      cell: (report) => bankOf(report)?.account_name ?? '—',
    },
    {
      id: 'period',
      header: 'Period',
      width: 200,
      sort: ({ period_end }) => period_end,
      cell: period,
    },
    {
      id: 'closing',
      header: 'Closing balance',
      width: 150,
      align: 'right',
      cell: (report) => formats.money(report.closing_balance, bankOf(report)?.currency),
    },
    {
      id: 'signed',
      header: 'Signed by',
      width: 190,
      cell: (report) => {
        const { signature_name, account_email } = signoffOf(report) ?? {}
        if (!signature_name) return '—'
        return account_email ? `${signature_name} (${account_email})` : signature_name
      },
    },
    {
      id: 'checks',
      header: '',
      width: 64,
      hideable: false,
      cell: ({ id }) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: a press on the button opens no report.
        // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
        <span onClick={(event) => event.stopPropagation()}>
          <VerificationHistoryPopover reportId={id} />
        </span>
      ),
    },
  ]
  const sweepAll: Command = {
    id: 'reconciliation.sweep',
    label: 'Check all',
    icon: ScanSearch,
    available: (query.data?.length ?? 0) > 0,
    run: () => {
      setSweep({ isRunning: true })
      void runSweep()
    },
  }
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <RecentArchiveAlerts
        reports={query.data ?? []}
        canEdit={canEdit}
        actions={<CommandButton command={sweepAll} size="sm" />}
      />
      <DataTable
        label="Reconciliation reports"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        defaultSort={{ column: 'period', direction: 'desc' }}
        onOpen={setShown}
        rowCommands={commandsOf}
        fill
        empty={
          <EmptyState
            icon={SquareCheckBig}
            title="No month is signed off yet"
            description="Each month that you sign is sealed and kept here, with its workbook and PDF."
            actionLabel="Reconcile a month"
            onAction={() => openPlace('reconciliation/match')}
          />
        }
      />
      {shown && (
        <ReportDialog
          reportId={shown.id}
          title={`${labelOf(shown)} · ${bankOf(shown)?.account_name ?? ''}`}
          commands={commandsOf(shown).filter(({ available = true }) => available)}
          onClose={() => setShown(undefined)}
        />
      )}
      {reopened && <ReopenReport report={reopened} onClose={() => setReopened(undefined)} />}
      {sweep && (
        <ArchiveSweepDialog
          open
          onOpenChange={() => setSweep(undefined)}
          {...sweep}
          isReArchiving={isReArchiving}
          onReArchive={reArchive}
          onRunSweep={runSweep}
        />
      )}
    </div>
  )
}
