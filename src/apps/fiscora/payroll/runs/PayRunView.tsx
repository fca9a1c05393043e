import { useQuery } from '@tanstack/react-query'
import {
  Check,
  CreditCard,
  FileDown,
  FileText,
  MailCheck,
  RefreshCw,
  SearchX,
  Trash2,
  Undo2,
  UserMinus,
} from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import type { Sort } from '#core/ui/DataHead.tsx'
import { DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { sortRows } from '#core/ui/sortRows.ts'
import { exactSum } from '#lib/number.ts'
import { findPayrollCountry, payrollCountries } from '#lib/payroll/countries.ts'
import { isOutdated } from '#lib/payroll/draft.ts'
import { peopleById } from '#lib/payroll/people.ts'
import { matchesSearch } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useCompanyRate } from '../../currencies/useCompanyRate.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { useConfirm } from '../../kit/useConfirm.ts'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { EntryPapers } from '../../ledger/journal/EntryPapers.tsx'
import { PostedEntryLink } from '../../ledger/journal/PostedEntryLink.tsx'
import { usePayingBanks } from '../../trade/PayFromSelect.tsx'
import { RunStatus } from '../../trade/runs/RunStatus.tsx'
import { BankFileDialog } from '../files/BankFileDialog.tsx'
import { BankFileList } from '../files/BankFileList.tsx'
import { PayslipProgress } from '../files/PayslipProgress.tsx'
import { downloadPayslip, markSent } from '../files/payslips.ts'
import { useLeave } from '../leave/leave.ts'
import { usePayrollEmployees } from '../people/employees.ts'
import { ApproveDialog } from './ApproveDialog.tsx'
import { ChangedSince } from './ChangedSince.tsx'
import { earlierPays } from './earlierPay.ts'
import { notesOn } from './notesOn.ts'
import { PayDialog } from './PayDialog.tsx'
import { PayslipSheet } from './PayslipSheet.tsx'
import {
  approvePayRun,
  movePayRun,
  type PayRunLine,
  payRuns,
  takeOut,
  taxTables,
  type WholePayRun,
} from './payRuns.ts'
import { payslipColumns } from './payslipColumns.tsx'
import { workOutAgain } from './workOutAgain.ts'

interface PayRunViewProps {
  run: WholePayRun
  /** The payslip that is open. */
  lineId?: string
  onOpen: (place?: string) => void
}

export function PayRunView({ run, lineId, onOpen }: PayRunViewProps) {
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const askToTakeBack = useTakeBack()
  const { employees, query } = usePayrollEmployees()
  const tables = taxTables.useList(run.company_id)
  const leave = useLeave()
  const earlier = useQuery(earlierPays(run.company_id, run))
  // Read before a dialog asks for one: a choice that fills itself would count as the user's.
  const banks = usePayingBanks(run.company_id)
  const isKnown = [query, tables.query, leave.query, earlier].every(({ data }) => data)
  const known = useMemo(
    () =>
      isKnown
        ? { employees, leave: leave.records, tables: tables.rows, earlier: earlier.data! }
        : undefined,
    [isKnown, employees, leave.records, tables.rows, earlier.data],
  )
  const isBehind = useMemo(
    () => run.status === 'draft' && known !== undefined && isOutdated(run, known),
    [run, known],
  )
  const canEdit = useMay('payroll.edit')
  // Whoever wrote a pay run doesn't approve it, unless an administrator is alone in the company.
  const isAdmin = useMay('admin')
  const { user } = useAuth()
  const mayApprove = useMay('payroll.approve')
  const canApprove = mayApprove && (isAdmin || !run.written_by.includes(user?.id ?? ''))
  const canPay = useMay('payroll.post')
  const [search, setSearch] = useState('')
  const [dialog, setDialog] = useState<'approve' | 'pay' | 'file' | 'payslips'>()
  const { id, status, currency, lines, payslips, files } = run
  const number = run.run_number ?? 'Pay run'
  const isDraft = status === 'draft'
  const money = useCallback(
    (amount: number) => formats.money(amount, currency),
    [formats, currency],
  )
  const country = findPayrollCountry(run.country)
  const needsRate = useCompanyRate(currency, run.payment_date) === null && !run.exchange_rate

  // A pay run that was taken back and approved anew may say something else than what was made before.
  const approvedAt = run.approved_at ?? ''
  /** The newest payslip of each person. */
  const slips = useMemo(
    () =>
      new Map(
        payslips
          .filter(({ created_at }) => created_at > approvedAt)
          .toReversed()
          .map((payslip) => [payslip.employee_id, payslip]),
      ),
    [payslips, approvedAt],
  )
  const unsent = [...slips.values()].filter(({ sent_at }) => !sent_at).map((slip) => slip.id)

  const commands: (Command | false)[] = [
    isDraft &&
      canEdit && {
        id: 'pay-run.delete',
        label: 'Delete',
        icon: Trash2,
        run: async () => {
          if (!(await confirm({ title: `Delete ${number}?`, confirmLabel: 'Delete' }))) return
          await payRuns.remove(id)
          onOpen()
        },
      },
    isDraft &&
      canEdit && {
        id: 'pay-run.again',
        label: 'Work out again',
        icon: RefreshCw,
        available: isKnown && run.lines_missing === 0,
        run: () => workOutAgain(run, known!),
      },
    !isDraft &&
      mayApprove &&
      (status !== 'paid' || canPay) && {
        id: 'pay-run.back',
        label: 'Take back',
        icon: Undo2,
        run: async () => {
          const wasPaid = status === 'paid'
          const agreed = await askToTakeBack(
            {
              title: wasPaid ? `Take back the payment of ${number}?` : `Take back ${number}?`,
              description: wasPaid
                ? 'Its entry is reversed, and the pay is owed again.'
                : 'Its entry is reversed, and it is a draft again.',
              confirmLabel: 'Take back',
            },
            wasPaid ? run.payment_entry_id : run.journal_entry_id,
          )
          if (agreed) {
            await movePayRun(run, wasPaid ? 'approved' : 'draft', agreed, 'Pay run taken back')
          }
        },
      },
    !isDraft &&
      canEdit && {
        id: 'pay-run.payslips',
        label: 'Payslips',
        icon: FileText,
        available: dialog !== 'payslips',
        run: async () => {
          const agreed =
            slips.size === 0 ||
            (await confirm({
              title: 'Write the payslips again?',
              description: 'Those written before are kept.',
              confirmLabel: 'Write',
            }))
          if (agreed) setDialog('payslips')
        },
      },
    !isDraft &&
      canPay && {
        id: 'pay-run.file',
        label: 'Bank file',
        icon: FileDown,
        run: () => setDialog('file'),
      },
    isDraft &&
      canApprove && {
        id: 'pay-run.approve',
        label: 'Approve',
        icon: Check,
        shortcut: '⌘Enter',
        available: lines.length > 0 && run.lines_missing === 0,
        run: async () => {
          if (needsRate) setDialog('approve')
          else await approvePayRun(run)
        },
      },
    status === 'approved' &&
      canPay && {
        id: 'pay-run.pay',
        label: `Pay ${money(run.net_total)}`,
        icon: CreditCard,
        shortcut: '⌘Enter',
        run: () => setDialog('pay'),
      },
  ]
  const shown = commands.filter((command) => command !== false)
  useCommands(shown)

  const columns = useMemo(
    () => payslipColumns(money, lines, status === 'draft' ? undefined : slips),
    [money, lines, status, slips],
  )
  // Sorted here, so that the payslip after an open one is the next in the list.
  const [sort, setSort] = useState<Sort>({ column: 'name', direction: 'asc' })
  const rows = useMemo(() => {
    const found = lines.filter((line) =>
      matchesSearch(search, [line.employee_name, line.department]),
    )
    const value = columns.find(({ id: column }) => column === sort.column)?.sort
    return value ? sortRows(found, value, sort.direction) : found
  }, [lines, search, columns, sort])

  const commandsOf = (line: PayRunLine): Command[] => {
    if (isDraft) {
      return [
        {
          id: `pay-run.without.${line.id}`,
          label: 'Take out of this pay run',
          icon: UserMinus,
          run: () => takeOut(line),
        },
      ]
    }
    const slip = slips.get(line.employee_id)
    if (!slip) return []
    return [
      {
        id: `payslip.download.${slip.id}`,
        label: 'Download payslip',
        icon: FileDown,
        run: () => downloadPayslip(slip.id, line, run.pay_period_end),
      },
      {
        id: `payslip.sent.${slip.id}`,
        label: 'Mark as sent',
        icon: MailCheck,
        available: canEdit && !slip.sent_at,
        run: () => markSent([slip.id]),
      },
    ]
  }

  const at = rows.findIndex((line) => line.id === lineId)
  const opened = rows[at] ?? lines.find((line) => line.id === lineId)
  const notes = isDraft ? notesOn(run, tables.rows) : []
  if (isBehind) {
    notes.unshift(
      'What these payslips follow from has changed: salaries, leave, what was agreed on top, earlier payslips or tax tables. “Work out again” brings them up to date.',
    )
  }
  if (run.lines_missing > 0) {
    notes.unshift(
      `${counted(run.lines_missing, 'payslip')} not saved yet. If that doesn’t change, delete this pay run and create it again.`,
    )
  }
  const facts = [
    run.exchange_rate &&
      `${formats.figure(run.exchange_rate)} ${currency} for one ${formats.currency}`,
    run.bank && `Paid from ${run.bank.account_name}`,
    run.journal_entry_id && <PostedEntryLink key="entry" id={run.journal_entry_id} />,
    run.payment_entry_id && (
      <PostedEntryLink key="payment" id={run.payment_entry_id}>
        Payment entry
      </PostedEntryLink>
    ),
    run.payment_entry_id && (
      <EntryPapers key="bank" entryId={run.payment_entry_id} atBank>
        {(links) => <span>Bank line: {links}</span>}
      </EntryPapers>
    ),
  ].filter(Boolean)

  const untaxed = exactSum([run.net_total, run.withheld_total, -run.gross_total])
  const figures: [label: string, value: string][] = [
    ['People', writeFigure(run.employee_count)],
    ['Gross pay', money(run.gross_total)],
    ['Deductions', money(run.withheld_total)],
    ...(untaxed > 0 ? [['Not taxed', money(untaxed)] as [string, string]] : []),
    ['Net pay', money(run.net_total)],
  ]
  if (run.employer_total > 0) figures.push(['Company’s share on top', money(run.employer_total)])

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <RecordHead
        title={number}
        status={<RunStatus status={status} />}
        onBack={() => onOpen()}
        commands={shown}
      />
      <div className="flex shrink-0 flex-wrap gap-x-4 text-muted-foreground">
        <span>
          {country && payrollCountries[country].name}, {formats.day(run.pay_period_start)} –{' '}
          {formats.day(run.pay_period_end)}
        </span>
        <span>
          {run.paid_on ? 'Paid on' : 'Pay day'} {formats.day(run.paid_on ?? run.payment_date)}
        </span>
        {facts}
      </div>
      <dl className="flex shrink-0 flex-wrap gap-x-10 gap-y-2 rounded-lg border bg-card px-4 py-2.5">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className="text-muted-foreground text-xs">{label}</dt>
            <dd className="font-semibold text-base tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      {notes.length > 0 && (
        <Notice
          tone="warning"
          className="shrink-0"
          actions={
            <Button variant="outline" size="sm" onClick={() => onOpen('tax-tables')}>
              Tax tables
            </Button>
          }
        >
          {notes.map((note) => (
            <p key={note}>{note}</p>
          ))}
        </Notice>
      )}
      {!isDraft && known && <ChangedSince run={run} basis={known} canEdit={canEdit} />}
      {isDraft && mayApprove && !canApprove && (
        <Notice className="shrink-0">
          You worked on this pay run, so somebody else approves it.
        </Notice>
      )}
      {dialog === 'payslips' && <PayslipProgress run={run} onDone={() => setDialog(undefined)} />}
      <div className="flex shrink-0 items-center gap-2">
        <SearchField label="Search payslips" value={search} onValueChange={setSearch} />
        {unsent.length > 0 && canEdit && dialog !== 'payslips' && (
          <Button variant="ghost" size="sm" onClick={() => markSent(unsent)}>
            <MailCheck aria-hidden /> Mark {counted(unsent.length, 'payslip')} as sent
          </Button>
        )}
      </div>
      <DataTable
        // The first bonus brings its column.
        key={columns.flatMap(({ id: column, hidden }) => (hidden ? [] : [column])).join()}
        label="Payslips"
        columns={columns}
        rows={rows}
        order={{ sort, onSort: setSort }}
        rowId={idOf}
        fill
        onOpen={(line) => onOpen(`${id}/${line.id}`)}
        rowCommands={slips.size > 0 || (isDraft && canEdit) ? commandsOf : undefined}
        empty={<EmptyState icon={SearchX} title="Nobody found" />}
      />
      {files.length > 0 && (
        <BankFileList
          files={files}
          currency={currency}
          isOutdated={({ generated_at }) => isDraft || generated_at < approvedAt}
        />
      )}
      {opened && (
        <PayslipSheet
          key={opened.id}
          run={run}
          line={opened}
          employee={peopleById(employees).get(opened.employee_id)}
          tables={tables.rows}
          earlier={earlier.data ?? {}}
          canEdit={isDraft && canEdit && isKnown}
          previous={rows[at - 1]?.id}
          next={rows[at + 1]?.id}
          onOpen={(line) => onOpen(line ? `${id}/${line}` : id)}
        />
      )}
      {dialog === 'approve' && <ApproveDialog run={run} onClose={() => setDialog(undefined)} />}
      {dialog === 'pay' && (
        <PayDialog run={run} banks={banks} onClose={() => setDialog(undefined)} />
      )}
      {dialog === 'file' && (
        <BankFileDialog run={run} banks={banks} onClose={() => setDialog(undefined)} />
      )}
    </div>
  )
}

const idOf = ({ id }: PayRunLine) => id
