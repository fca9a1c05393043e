import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { changeEach } from '#core/data/changeMany.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { queryClient } from '#core/data/queries.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import type { Json } from '#lib/database.generated.ts'
import type { Day } from '#lib/day.ts'
import { checkExpensePolicy } from '#lib/expenses/expensePolicy.ts'
import {
  type ExpenseInput,
  expenseFingerprint,
  type FinanceExpense,
  inferPaymentSource,
  summarizeExpenses,
} from '#lib/expenses/expenses.ts'
import { roundTo, toNumber } from '#lib/number.ts'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { financeToast } from '../kit/financeToast.ts'
import { sayClosed } from '../kit/friendlyErrorMessage.ts'
import { invalidateFinanceSummaries } from '../kit/invalidateFinanceSummaries.ts'
import { accounts } from '../ledger/accounts/accounts.ts'
import { contacts } from '../trade/choices.ts'
import {
  changeExpenses,
  type ExpenseFilter,
  expenseGroups,
  expenseList,
  expenseTables,
  similarExpenses,
} from './expenseRecords.ts'

const live = ['ledgra_expenses'] as const
const everything: ExpenseFilter = { status: 'all', search: '' }

/** Says why something wasn't begun, as the refusals of the database are said. */
function refuse(message: string): never {
  const error = new Error(message)
  financeToast.error(error)
  throw error
}

/** What has to be so still when someone agrees to it. The category is the approver's own to set. */
const seenOf = ({ amount, currency, date, description, receipt_url }: FinanceExpense) => ({
  amount,
  currency,
  date,
  description,
  receipt_url,
})

const approve = (expense: FinanceExpense) =>
  callDatabase('ledgra_approve_expense', { p_id: expense.id, p_seen: seenOf(expense) })

export const approveExpense = (expense: FinanceExpense) =>
  changeExpenses(
    () => approve(expense),
    ({ status }) =>
      status === 'approved'
        ? 'Expense approved and posted to ledger'
        : 'Approved by you. It goes on to the next approver',
  )

interface Rejection {
  id: string
  reason: string
  /** On which its entry is taken back. */
  date?: Day
}

export async function rejectExpense({ id, reason, date }: Rejection) {
  if (!reason.trim()) refuse('Provide a rejection reason')
  const rejected = await changeExpenses(() =>
    callDatabase('ledgra_reject_expense', {
      p_id: id,
      p_reason: reason,
      ...(date && { p_date: date }),
    }),
  )
  financeToast.rejected('Expense')
  return rejected
}

export async function deleteExpense(id: string) {
  await changeExpenses(() => callDatabase('ledgra_delete_expense', { p_id: id }))
  financeToast.deleted('Expense')
}

/** What whoever approves puts right most often. */
export const setExpenseCategory = (companyId: string, id: string, category: string) =>
  changeExpenses(() =>
    callDatabase('ledgra_save_expense', {
      p_company_id: companyId,
      p_expense: { id, category_account_id: category },
      p_submit: false,
    }),
  )

/**
 * Approves many expenses, or rejects them with a reason. Each stands for itself: what can't be done holds up
 * none of the others, and is told at the end.
 */
export async function decideExpenses(
  expenses: readonly FinanceExpense[],
  reason?: string,
  date?: Day,
): Promise<void> {
  const [first] = expenses
  if (expenses.length === 1 && first) {
    await (reason === undefined
      ? approveExpense(first)
      : rejectExpense({ id: first.id, reason, date }))
    return
  }
  await changeEach({
    items: expenses,
    noun: 'expense',
    done: reason === undefined ? 'approved' : 'rejected',
    nameOf: ({ description }) => description,
    run: (expense) =>
      (reason === undefined
        ? approve(expense)
        : callDatabase('ledgra_reject_expense', { p_id: expense.id, p_reason: reason })
      ).catch(sayClosed),
    changes: expenseTables,
  }).finally(() => invalidateFinanceSummaries(queryClient))
}

/** How an expense is handed in, from a form, a receipt or a trip. */
export function useCreateExpense() {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const { rows: chart } = accounts.useList(companyId)

  /** What is stored of an input, with what there is to say about it. */
  const describe = (input: ExpenseInput) => {
    const { merchant, submit, ...expense } = input
    const paidFrom = chart.find(({ id }) => id === input.payment_account_id)
    const currency = input.currency?.toUpperCase() || 'USD'
    const amount = roundTo(toNumber(input.amount), 3)
    const facts = { amount, currency, date: input.date }
    return {
      ...expense,
      ...facts,
      tax_amount: toNumber(input.tax_amount),
      description: input.description.trim(),
      payment_source:
        input.payment_source ?? (paidFrom && inferPaymentSource(paidFrom)) ?? 'personal_card',
      receipt_hash: expenseFingerprint(merchant ?? input.contact_id, facts, user?.id ?? ''),
      policy_violations: checkExpensePolicy({
        ...facts,
        category_name: chart.find(({ id }) => id === input.category_account_id)?.name,
        has_receipt: Boolean(input.receipt_url),
      }),
    }
  }

  /**
   * Saves an expense, or changes a stored one, and hands it in unless told otherwise. Of one that was `opened`
   * only what differs is sent, so that nothing is undone that someone else put right meanwhile.
   */
  const saveExpense = async (
    input: ExpenseInput & { id?: string },
    { tripId, opened }: { tripId?: string; opened?: FinanceExpense } = {},
  ) => {
    if (!companyId || !user) refuse('Missing context')
    const expense = describe(input)
    if (!(expense.amount > 0)) refuse('Amount must be greater than zero')
    if (!expense.description) refuse('Description is required')
    const { submit = true } = input
    const saved = await changeExpenses(
      async () => {
        const alike = await similarExpenses(companyId, expense)
        if (alike.length > 0 && !input.id) {
          financeToast.warn(`Possible duplicate of ${alike.length} earlier expense(s)`)
        }
        const p_expense = Object.fromEntries(
          Object.entries(expense).filter(
            ([key, value]) => key === 'id' || value !== opened?.[key as keyof FinanceExpense],
          ),
        ) as Json
        return tripId
          ? callDatabase('ledgra_expense_trip', { p_trip_id: tripId, p_expense })
          : callDatabase('ledgra_save_expense', {
              p_company_id: companyId,
              p_expense,
              p_submit: submit,
            })
      },
      submit ? 'Expense submitted for approval' : 'Expense saved',
    )
    return saved
  }
  return { describe, createExpense: saveExpense }
}

/** The company's expenses, as far as the caller sees them, and everything that is done with them. */
export function useExpenses(
  filter: ExpenseFilter = everything,
  contactIds: readonly string[] = [],
) {
  const { companyId } = useCompanyContext()
  const query = useQuery({
    ...expenseList(companyId, filter, contactIds),
    // The list stays in view while a narrower one is read.
    placeholderData: (before) => before,
  })
  const groups = useQuery(expenseGroups(companyId)).data
  // Whoever only hands in expenses reads no contacts, but chose among their names.
  const { rows: people } = contacts.useList(companyId)
  const expenses = useMemo(
    () =>
      query.data?.map((expense) =>
        expense.contact_name || !expense.contact_id
          ? expense
          : {
              ...expense,
              contact_name: people.find(({ id }) => id === expense.contact_id)?.name ?? null,
            },
      ) ?? none,
    [query.data, people],
  )
  const { createExpense } = useCreateExpense()
  useLiveRows(live, 'company_id', companyId)
  return {
    expenses,
    query,
    isLoading: query.isLoading,
    stats: useMemo(() => groups && summarizeExpenses(groups), [groups]),
    createExpense,
    approveExpense,
    rejectExpense,
    deleteExpense,
  }
}
const none: FinanceExpense[] = []
