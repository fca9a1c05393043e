import { useQuery } from '@tanstack/react-query'
import { Check, Pencil, Printer, Receipt, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { useLiveRows } from '#core/data/liveRows.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { buildExpensePosting } from '#lib/expenses/expensePosting.ts'
import {
  expenseReference,
  type FinanceExpense,
  shownStatus,
  sourceLabels,
} from '#lib/expenses/expenses.ts'
import { mayDecide } from '#lib/trade/approvals.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { useActiveCompany } from '../frame/useCompanies.ts'
import { RecordHead } from '../kit/RecordHead.tsx'
import { useConfirm } from '../kit/useConfirm.ts'
import { AccountPicker } from '../ledger/accounts/AccountPicker.tsx'
import { PostedEntryLink } from '../ledger/journal/PostedEntryLink.tsx'
import { ApprovalSteps } from '../purchases/approvals/ApprovalSteps.tsx'
import { requestOf } from '../purchases/approvals/approvals.ts'
import { PaperDialog } from '../trade/papers/PaperDialog.tsx'
import { ExpenseStatus } from './ExpenseStatus.tsx'
import { expensePaper } from './expensePaper.ts'
import { repaymentOf } from './expenseRecords.ts'
import { PostingPreview, useExpenseAccounts } from './PostingPreview.tsx'
import { StoredReceipt } from './ReceiptPane.tsx'
import { RejectExpensesDialog } from './RejectExpensesDialog.tsx'
import { removeReceipt } from './receiptFiles.ts'
import { approveExpense, deleteExpense, setExpenseCategory } from './useExpenses.ts'

interface ExpenseViewProps {
  expense: FinanceExpense
  canEdit: boolean
  onOpen: (place?: string) => void
}

/** What editing an own expense is for. */
const ownEdit: Record<string, string> = {
  draft: 'Finish and submit',
  rejected: 'Correct and resubmit',
}

const live = ['ledgra_expenses', 'ledgra_approval_requests'] as const

/** An expense beside its receipt, for whoever handed it in and whoever decides. */
export function ExpenseView({ expense, canEdit, onOpen }: ExpenseViewProps) {
  const { user } = useAuth()
  const company = useActiveCompany()
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  const canApprove = useMay('expenses.approve')
  const seesLedger = useMay('accounting.view')
  const canCorrect = useMay('purchases.edit')
  const isAdmin = useMay('admin')
  const { data: request } = useQuery(requestOf(expense.id))
  const { data: repayment } = useQuery(repaymentOf(expense.id))
  const { byId, inputVat, reimbursements, categories } = useExpenseAccounts()
  const personOf = usePeople([
    expense.submitted_by,
    expense.approved_by,
    ...(request?.approver_ids ?? []),
  ])
  const [isRejecting, setIsRejecting] = useState(false)
  const [isPrinted, setIsPrinted] = useState(false)
  useLiveRows(live, 'company_id', expense.company_id)

  const status = shownStatus(expense)
  const isOwn = expense.submitted_by === user?.id
  const isAsked = request?.status === 'pending'
  const isMyTurn = isAsked && mayDecide(request, user?.id, request.mode)
  // Nobody approves their own, unless an administrator is alone in the company.
  const canDecide = isMyTurn || (canApprove && (!isAsked || isAdmin) && (!isOwn || isAdmin))
  const isOpen = status === 'pending' || status === 'rejected'
  const money = (amount: number) => formats.money(amount, expense.currency)

  const printExpenseReceipt = () => setIsPrinted(true)
  const commands: Command[] = [
    {
      id: 'expense.print',
      label: 'Print / PDF',
      icon: Printer,
      run: printExpenseReceipt,
    },
    {
      id: 'expense.delete',
      label: 'Delete',
      icon: Trash2,
      // What a colleague handed in is decided about.
      available:
        (isOwn || (expense.submitted_by ? canApprove : canCorrect)) &&
        ['draft', 'pending', 'rejected'].includes(status),
      run: async () => {
        const agreed = await confirm({
          title: `Delete “${expense.description}”?`,
          confirmLabel: 'Delete expense',
        })
        if (!agreed) return
        await deleteExpense(expense.id)
        if (expense.receipt_url && isOwn && company) {
          void removeReceipt(expense.receipt_url, company.workspace_id)
        }
        onOpen()
      },
    },
    {
      id: 'expense.edit',
      label: (isOwn && ownEdit[status]) || 'Edit',
      icon: Pencil,
      shortcut: 'e',
      available: canEdit,
      run: () => onOpen(`${expense.id}/edit`),
    },
    {
      id: 'expense.reject',
      label: 'Reject',
      icon: X,
      available: canDecide && ['pending', 'approved', 'reimbursed'].includes(status),
      run: () => setIsRejecting(true),
    },
    {
      id: 'expense.approve',
      label: status === 'rejected' ? 'Approve after all' : 'Approve',
      icon: Check,
      shortcut: '⌘Enter',
      available: canDecide && isOpen,
      run: () => approveExpense(expense),
    },
  ]
  useCommands(commands)
  const shown = commands.filter(({ available }) => available !== false)
  const next = shown.findLast(({ id }) => id === 'expense.approve' || id === 'expense.edit')?.id
  const facts = [
    ['Date', formats.day(expense.date)],
    ['Category', expense.category_name ?? 'Uncategorized'],
    ['Vendor', expense.contact_name],
    [
      'Project',
      expense.project_name && `${expense.project_name}${expense.is_billable ? ', billable' : ''}`,
    ],
    ['Paid with', sourceLabels[expense.payment_source]],
    ['Paid from', byId(expense.payment_account_id)?.name],
    [
      'Exchange rate',
      expense.exchange_rate &&
        `${formats.figure(expense.exchange_rate)} ${expense.currency} for one ${formats.currency}, so ${formats.money(expense.amount / expense.exchange_rate)}`,
    ],
    ['Tax in it', expense.tax_amount > 0 && money(expense.tax_amount)],
    ['Handed in by', expense.submitted_by && personOf(expense.submitted_by).name],
    ['Approved by', expense.approved_by && personOf(expense.approved_by).name],
    [
      'Ledger',
      expense.journal_entry_id && seesLedger && <PostedEntryLink id={expense.journal_entry_id} />,
    ],
  ] as const
  const posting = buildExpensePosting({
    amount: expense.amount,
    taxAmount: expense.tax_amount,
    paymentSource: expense.payment_source,
    categoryAccount: byId(expense.category_account_id),
    paymentAccount: byId(expense.payment_account_id),
    inputVatAccount: inputVat,
    reimbursementsAccount: reimbursements,
    description: expense.description,
  })

  return (
    <div className="flex min-h-0 flex-1 flex-col gap-4">
      <RecordHead
        title={expense.description}
        status={<ExpenseStatus expense={expense} />}
        onBack={() => onOpen()}
      >
        {shown.map((command) => (
          <CommandButton
            key={command.id}
            command={command}
            size="sm"
            variant={command.id === next ? 'default' : 'ghost'}
          />
        ))}
      </RecordHead>

      <div className="grid grid-cols-1 items-start gap-6 lg:grid-cols-[minmax(0,6fr)_minmax(0,5fr)]">
        <div className="grid gap-4">
          <p className="font-semibold text-3xl tabular-nums tracking-tight">
            {money(expense.amount)}
            <span className="ml-3 font-normal text-muted-foreground text-sm tracking-normal">
              {expenseReference(expense.id)}
            </span>
          </p>
          {status === 'rejected' && (
            <Notice tone="destructive" title="Rejected">
              {expense.rejected_reason}
            </Notice>
          )}
          {repayment?.reimbursed_at ? (
            <Notice
              tone={status === 'rejected' ? 'warning' : 'success'}
              title={`Repaid on ${formats.day(repayment.run?.payment_date ?? repayment.reimbursed_at.slice(0, 10))}`}
            >
              {status === 'rejected' && (
                <p>
                  {expense.submitted_by ? personOf(expense.submitted_by).name : 'Whoever got it'}{' '}
                  owes {money(expense.amount)} to the company.
                </p>
              )}
              {repayment.run && (
                <Link
                  to={`/fiscora/reimbursements/${repayment.run_id}`}
                  className="text-primary hover:underline"
                >
                  {repayment.run.run_number}
                </Link>
              )}
            </Notice>
          ) : (
            status === 'approved' &&
            expense.payment_source === 'personal_card' && (
              <Notice>
                {repayment ? 'It is in a reimbursement run' : 'It is repaid with the next run'}
                {repayment?.run && `, ${repayment.run.run_number}`}.
              </Notice>
            )
          )}
          {expense.policy_violations.length > 0 && isOpen && (
            <Notice tone="warning" title="Outside the policy">
              {expense.policy_violations.map(({ code, message }) => (
                <p key={code}>{message}</p>
              ))}
            </Notice>
          )}
          <dl className="grid grid-cols-2 gap-x-6 gap-y-3 sm:grid-cols-3 [&_dt]:text-muted-foreground [&_dt]:text-xs">
            {facts.map(
              ([label, value]) =>
                value && (
                  <div key={label} className="min-w-0">
                    <dt>{label}</dt>
                    <dd className="line-clamp-3 break-words">{value}</dd>
                  </div>
                ),
            )}
          </dl>
          {expense.notes && <p className="whitespace-pre-line">{expense.notes}</p>}
          {request && request.status !== 'cancelled' && (
            <section className="rounded-lg border bg-card p-3">
              <h3 className="mb-2 font-semibold">Approval</h3>
              <ApprovalSteps
                request={request}
                mode={request.mode}
                approvers={request.approver_ids.map((id) => ({
                  userId: id,
                  name: personOf(id).name,
                }))}
              />
            </section>
          )}
          {canDecide && isOpen && !expense.category_account_id && (
            <Field label="Category" help="It can be approved once it has one.">
              <AccountPicker
                aria-label="Category"
                accounts={categories}
                value={null}
                onValueChange={(category) =>
                  category && setExpenseCategory(expense.company_id, expense.id, category)
                }
              />
            </Field>
          )}
          {canDecide &&
            isOpen &&
            (posting.errors.length > 0 ? (
              <Notice title="Before it can be approved">
                {posting.errors.map((error) => (
                  <p key={error}>{error}</p>
                ))}
              </Notice>
            ) : (
              <PostingPreview
                title="What approving posts"
                lines={posting.lines}
                currency={expense.currency}
              />
            ))}
        </div>
        {expense.receipt_url ? (
          <StoredReceipt path={expense.receipt_url} />
        ) : (
          <div className="rounded-lg border border-dashed">
            <EmptyHint
              icon={Receipt}
              title="No receipt"
              hint="None was handed in with this expense."
            />
          </div>
        )}
      </div>
      {isRejecting && (
        <RejectExpensesDialog expenses={[expense]} onClose={() => setIsRejecting(false)} />
      )}
      {isPrinted && company && (
        <PaperDialog
          title={expenseReference(expense.id)}
          description="The voucher for the books. Keep it with the original receipt."
          query={expensePaper(expense, company, {
            submittedBy: expense.submitted_by ? personOf(expense.submitted_by).name : undefined,
            approvedBy: expense.approved_by ? personOf(expense.approved_by).name : undefined,
          })}
          onClose={() => setIsPrinted(false)}
        />
      )}
    </div>
  )
}
