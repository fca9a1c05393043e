import type { Day } from '../day.ts'

const open = ['sent', 'viewed', 'partial', 'awaiting_payment']

/** "overdue" is only ever shown: it comes with the day, and no record changes for it. */
export const shownInvoiceStatus = (
  { status, due_date }: { status: string; due_date: Day },
  today: Day,
): string => (open.includes(status) && due_date < today ? 'overdue' : status)
