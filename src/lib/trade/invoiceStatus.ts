import type { Day } from '../day.ts'

/** The steps an invoice can take. The database refuses all others. */
export const invoiceSteps: Record<string, readonly string[]> = {
  draft: ['sent', 'partial', 'paid', 'cancelled'],
  sent: ['viewed', 'partial', 'paid', 'void'],
  viewed: ['sent', 'partial', 'paid', 'void'],
  partial: ['sent', 'paid', 'void'],
  paid: ['partial', 'sent', 'void'],
  cancelled: ['draft'],
  void: [],
}

const open = ['sent', 'viewed', 'partial']

/** "overdue" is only ever shown: it comes with the day, and no record changes for it. */
export const shownInvoiceStatus = (
  { status, due_date }: { status: string; due_date: Day },
  today: Day,
): string => (open.includes(status) && due_date < today ? 'overdue' : status)
