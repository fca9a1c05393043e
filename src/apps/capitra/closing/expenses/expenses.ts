/*
 * Defines the expenses and budgets of a round: their row types, their form fields, the looks of
 * statuses and categories, and the steps a status can take. Both registers keep their rows through
 * roundEntries, under separate kinds. An expense and a budget are tied only by an equal category
 * key; neither holds the id of the other.
 */
import {
  Gavel,
  Laptop,
  Lightbulb,
  type LucideIcon,
  Megaphone,
  Paperclip,
  Plane,
  Receipt,
  Wallet,
} from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { type Day, localToday } from '#lib/day.ts'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/**
 * A new status has to be added here, in ExpenseStatus, in the register's status values and in
 * nextExpenseStatus. Left out of the last, it would step to 'pending', the branch for whatever
 * isn't named there.
 */
export const EXPENSE_STATUSES = looksOf<ExpenseStatus>({
  pending: { label: 'Pending', hue: 'amber' },
  approved: { label: 'Approved', hue: 'blue' },
  paid: { label: 'Paid', hue: 'emerald' },
  rejected: { label: 'Rejected', hue: 'rose' },
})
export type ExpenseStatus = 'pending' | 'approved' | 'paid' | 'rejected'

/**
 * The keys are what rows store as their category, so renaming one cuts existing rows off from
 * their look. Both registers preset 'legal', and the expense list falls back on 'admin'.
 */
export const expenseCategoryStyles = looksOf<string, { icon: LucideIcon }>({
  legal: { label: 'Legal', hue: 'indigo', icon: Gavel },
  travel: { label: 'Travel', hue: 'sky', icon: Plane },
  consulting: { label: 'Consulting', hue: 'amber', icon: Lightbulb },
  platforms: { label: 'Platforms', hue: 'violet', icon: Laptop },
  marketing: { label: 'Marketing', hue: 'rose', icon: Megaphone },
  admin: { label: 'Administration', hue: 'slate', icon: Paperclip },
})

/** One step along; what is paid stays so. */
export const nextExpenseStatus = (status: string): ExpenseStatus | undefined =>
  status === 'paid'
    ? undefined
    : status === 'pending'
      ? 'approved'
      : status === 'approved'
        ? 'paid'
        : 'pending'

export interface FundraiseExpense {
  id: string
  description: string
  /**
   * The list is sorted by this, with the latest day on top.
   */
  date: Day
  category: string
  vendor: string
  amount: number
  /**
   * Plain text and not ExpenseStatus, so code that reads it has to cope with a value outside the
   * four.
   */
  status: string
  notes?: string
}

/**
 * The status has no place in the form: an expense starts as pending and moves by the steps below.
 * Approval needs a pending expense and payment an approved one, while rejection is open from both.
 * A paid expense can't be rejected, as 'paid' is in no from list.
 */
export const expenses = defineRegister({
  id: 'expense',
  noun: 'expense',
  icon: Receipt,
  hint: 'What the raise costs: lawyers, travel, advisers.',
  records: roundEntries<FundraiseExpense>('expense'),
  fields: [
    { key: 'description', label: 'What for', required: true, isWide: true },
    { key: 'amount', label: 'Amount', kind: 'decimal', required: true },
    { key: 'date', label: 'Day', kind: 'day', required: true, initial: localToday },
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      choices: choicesOf(expenseCategoryStyles),
      initial: 'legal',
      isKept: true,
    },
    { key: 'vendor', label: 'Paid to', required: true },
    { key: 'notes', label: 'Notes', kind: 'long' },
    { key: 'status', label: 'Status', form: false, initial: 'pending' },
  ],
  statuses: {
    column: 'status',
    values: {
      pending: { label: 'Pending', tone: 'warning' },
      approved: { label: 'Approved', tone: 'primary', verb: 'Approve', from: ['pending'] },
      paid: { label: 'Paid', tone: 'success', verb: 'Mark as paid', from: ['approved'] },
      rejected: {
        label: 'Rejected',
        tone: 'destructive',
        verb: 'Reject',
        from: ['pending', 'approved'],
      },
    },
  },
})

export interface ExpenseBudget {
  id: string
  /**
   * Picks the expenses that count against this budget: those with exactly the same key.
   */
  category: string
  budget: number
}

/**
 * The choices and the preset are the plain ones here. The budgets section swaps them for its own,
 * which leave out categories that already have a budget, so the one-budget rule rests there and
 * not in this register.
 */
export const budgets = defineRegister({
  id: 'budget',
  noun: 'budget',
  icon: Wallet,
  hint: 'Set a budget for a category, and see when it runs out.',
  records: roundEntries<ExpenseBudget>('expense_budget'),
  fields: [
    {
      key: 'category',
      label: 'Category',
      kind: 'choice',
      required: true,
      choices: choicesOf(expenseCategoryStyles),
      initial: 'legal',
    },
    { key: 'budget', label: 'Budget', kind: 'decimal', required: true },
  ],
})
