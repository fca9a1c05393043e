import { Check, CreditCard, FileDown, Pencil, RotateCcw, Trash2, Undo2, X } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import {
  buildReimbursementPosting,
  buildRemittanceCsv,
  groupReimbursementsByEmployee,
  linesForBank,
  type RunAction,
  reimbursementRunActionTexts,
} from '#lib/expenses/reimbursements.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { type Fact, Facts } from '../../kit/Facts.tsx'
import { RecordHead } from '../../kit/RecordHead.tsx'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { PostedEntryLink } from '../../ledger/journal/PostedEntryLink.tsx'
import { ApprovalPanel } from '../../purchases/approvals/ApprovalPanel.tsx'
import { usePayingBanks } from '../../trade/PayFromSelect.tsx'
import { PayFromDialog } from '../../trade/runs/PayFromDialog.tsx'
import { RunGroup } from '../../trade/runs/RunGroup.tsx'
import { RunStatus } from '../../trade/runs/RunStatus.tsx'
import { PayoutAccountDialog, payoutAccounts } from '../PayoutAccountDialog.tsx'
import { PostingPreview, useExpenseAccounts } from '../PostingPreview.tsx'
import {
  deleteRun,
  markExported,
  methodLabel,
  processRun,
  removeRunLine,
  setStatus,
  type WholeRun,
} from './useReimbursementRuns.ts'

interface RunViewProps {
  run: WholeRun
  onOpen: (place?: string) => void
}

/** A run by person, with what can be done next. */
export function RunView({ run, onOpen }: RunViewProps) {
  const formats = useFinanceFormats()
  const canEdit = useMay('purchases.edit')
  // Nobody approves a run of their own, unless an administrator is alone in the company.
  const isAdmin = useMay('admin')
  const { user } = useAuth()
  const canApprove = useMay('purchases.approve') && (isAdmin || run.created_by !== user?.id)
  const canPost = useMay('purchases.post')
  const seesLedger = useMay('accounting.view')
  const banks = usePayingBanks(run.company_id)
  const details = payoutAccounts.useList(canPost ? run.company_id : null)
  const { reimbursements } = useExpenseAccounts()
  const askToTakeBack = useTakeBack()
  const [isChoosing, setIsChoosing] = useState(false)
  const [asked, setAsked] = useState<{ id: string; name: string }>()

  const { id, status, currency, lines, payment_method, journal_entry_id } = run
  const number = run.run_number || 'Reimbursement Run'
  const money = (amount: number) => formats.money(amount, currency)
  const people = lines.map((line) => ({
    user_id: line.employee_user_id ?? '',
    display_name: line.employee_name,
    email: line.employee_email,
  }))
  const groupsOf = (some: readonly (typeof lines)[number][]) =>
    groupReimbursementsByEmployee(some, people, currency)
  const groups = groupsOf(lines)
  const open = lines.filter(({ reimbursed_at }) => !reimbursed_at)
  const accountOf = (userId: string) => details.rows.find((each) => each.user_id === userId)
  const isTransfer = payment_method === 'bank_transfer'
  const missing =
    isTransfer && canPost && details.query.data && status !== 'cancelled'
      ? groups.filter(({ employee_user_id }) => !accountOf(employee_user_id))
      : []
  const posting = buildReimbursementPosting({
    payableAccountId: reimbursements?.id,
    bankAccountId: run.bank?.account_id,
    groups: groupsOf(open),
    runNumber: number,
    currency,
  })

  const ask = async (action: RunAction, act: () => unknown) => {
    const { title, description, label, style } = reimbursementRunActionTexts(action, run)
    const agreed = await confirm({
      title,
      description,
      confirmLabel: label,
      // "Cancel" beside "Cancel run" would be a riddle.
      ...(action === 'cancel' && { cancelLabel: 'Keep run' }),
      destructive: style !== undefined,
    })
    if (agreed) await act()
  }
  const isPaid = status === 'processed' || status === 'partially_failed'
  const told = linesForBank(lines, isPaid)
  const exportFile = async () => {
    const text = buildRemittanceCsv({
      runNumber: number,
      paymentDate: run.payment_date,
      currency,
      paymentMethod: payment_method,
      payments: groupsOf(told).map(({ employee_user_id, employee_name, total }) => ({
        name: employee_name,
        email: people.find(({ user_id }) => user_id === employee_user_id)?.email ?? null,
        amount: total,
        account: isTransfer ? accountOf(employee_user_id) : undefined,
      })),
    })
    // Noted first: a file that nobody knows of would have the next one pay the same people again.
    await markExported(
      id,
      told.map((line) => line.id),
    )
    saveTextFile(`${number}-remittance.csv`, text)
  }
  const pay = (action: 'process' | 'retry') =>
    run.bank_account_id ? ask(action, () => processRun(id)) : setIsChoosing(true)

  const isDraft = status === 'draft'
  const isApproved = status === 'approved'
  const hasFailed = status === 'partially_failed'
  const commands: Command[] = [
    {
      id: 'run.delete',
      label: 'Delete',
      icon: Trash2,
      available: canEdit && (isDraft || status === 'cancelled') && !journal_entry_id,
      run: () =>
        ask('delete', async () => {
          await deleteRun(id)
          onOpen()
        }),
    },
    {
      id: 'run.cancel',
      label: 'Cancel run',
      icon: X,
      available: canEdit && (isDraft || isApproved),
      run: () => ask('cancel', () => setStatus({ id, status: 'cancelled' })),
    },
    {
      id: 'run.take-back',
      label: 'Take back',
      icon: Undo2,
      available: canPost && isPaid,
      run: async () => {
        const { title, description, label } = reimbursementRunActionTexts('takeBack', run)
        const agreed = await askToTakeBack(
          { title, description, confirmLabel: label },
          journal_entry_id,
        )
        if (agreed) await setStatus({ id, status: 'cancelled', ...agreed })
      },
    },
    {
      id: 'run.draft',
      label: 'Back to draft',
      icon: Undo2,
      available: canEdit && isApproved,
      run: () => ask('draft', () => setStatus({ id, status: 'draft' })),
    },
    {
      id: 'run.edit',
      label: 'Edit',
      icon: Pencil,
      available: canEdit && isDraft,
      run: () => onOpen(`${id}/edit`),
    },
    {
      id: 'run.export',
      label: told.some(({ exported_at }) => exported_at) ? 'Bank file again' : 'Bank file',
      icon: FileDown,
      available: canPost && (isApproved || isPaid) && missing.length === 0,
      run: () => ask('export', exportFile),
    },
    {
      id: 'run.approve',
      label: 'Approve run',
      icon: Check,
      available: canApprove && isDraft,
      run: () => ask('approve', () => setStatus({ id, status: 'approved' })),
    },
    {
      id: 'run.process',
      label: `Pay ${money(run.total_amount)}`,
      icon: CreditCard,
      available: canPost && isApproved,
      run: () => pay('process'),
    },
    {
      id: 'run.retry',
      label: 'Retry failed lines',
      icon: RotateCcw,
      available: canPost && hasFailed,
      run: () => pay('retry'),
    },
  ]
  const shown = commands.filter(({ available }) => available)
  const facts: Fact[] = [
    ['Payment date', formats.day(run.payment_date)],
    ['Method', methodLabel(payment_method)],
    ['Paid from', run.bank?.account_name],
    ['Total', money(run.total_amount)],
    ['Paid on', run.processed_at && formats.moment(run.processed_at)],
    ['Ledger', journal_entry_id && seesLedger && <PostedEntryLink id={journal_entry_id} />],
  ]

  return (
    <div className="flex flex-col gap-4">
      <RecordHead
        title={number}
        status={<RunStatus status={status} />}
        onBack={() => onOpen()}
        commands={shown}
        hasNext={shown.length > 1}
      />
      {missing.length > 0 && (
        <Notice
          tone="warning"
          title={`The bank can't be told where to pay ${plural(missing.length, 'person', 'people')}`}
        >
          <p>They enter it themselves among their expenses, or you do:</p>
          <div className="mt-2 flex flex-wrap gap-2">
            {missing.map(({ employee_user_id, employee_name }) => (
              <Button
                key={employee_user_id}
                size="sm"
                variant="outline"
                onClick={() => setAsked({ id: employee_user_id, name: employee_name })}
              >
                {employee_name}
              </Button>
            ))}
          </div>
        </Notice>
      )}
      <Facts facts={facts} />
      {isDraft && <ApprovalPanel documentId={id} number={number} />}
      {groups.map(({ employee_user_id, employee_name, total, expense_count }) => (
        <RunGroup
          key={employee_user_id}
          title={employee_name}
          count={plural(expense_count, 'expense')}
          total={money(total)}
          lines={lines.filter(
            (line) => (line.employee_user_id ?? 'Unassigned') === employee_user_id,
          )}
          line={(line) => (
            <>
              <span className="w-28 shrink-0 text-muted-foreground">
                {formats.day(line.expense_date)}
              </span>
              <span className="min-w-0 flex-1">
                <Link
                  to={`/fiscora/expenses/${line.expense_id}`}
                  className="block truncate text-primary hover:underline"
                >
                  {line.expense_description}
                </Link>
                {line.failed_reason && !line.reimbursed_at && (
                  <span className="block text-destructive text-xs">{line.failed_reason}</span>
                )}
              </span>
              {canEdit && !line.reimbursed_at && (isDraft || hasFailed) && (
                <IconButton
                  icon={X}
                  size="icon-sm"
                  label={`Take ${line.expense_description} out of the run`}
                  onClick={() => removeRunLine(line.id)}
                />
              )}
              <span className="tabular-nums">{money(line.amount)}</span>
            </>
          )}
        />
      ))}
      {(isApproved || hasFailed) && (
        <PostingPreview title="What paying posts" lines={posting.lines} currency={currency} />
      )}
      {isChoosing && (
        <PayFromDialog
          run={run}
          banks={banks}
          label="The account that the money comes from"
          submitLabel="Process payout"
          onPay={(bank) => processRun(id, bank)}
          onClose={() => setIsChoosing(false)}
        />
      )}
      {asked && (
        <PayoutAccountDialog
          userId={asked.id}
          name={asked.name}
          onClose={() => setAsked(undefined)}
        />
      )}
    </div>
  )
}
