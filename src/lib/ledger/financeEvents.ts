import { capitalize } from '../text.ts'

/** What webhooks and rules can ask for, with its words. */
export const webhookEvents = {
  'invoice.created': 'Invoice created',
  'invoice.sent': 'Invoice sent',
  'invoice.paid': 'Invoice paid',
  'invoice.overdue': 'Invoice overdue',
  'bill.received': 'Bill received',
  'bill.approved': 'Bill approved',
  'bill.paid': 'Bill paid',
  'bill.overdue': 'Bill overdue',
  'payment.received': 'Payment received',
  'payment.failed': 'Payment failed',
  'journal.posted': 'Journal entry posted',
  'reconciliation.completed': 'Reconciliation completed',
  'period.closing': 'Period closed',
}

/** Quick choices; one that ends in ".*" stands for every event of that family. */
export const eventPatterns = [
  'invoice.*',
  'bill.*',
  'payment.*',
  'journal.posted',
  'reconciliation.completed',
] as const

export const eventsLike = (pattern: string): string[] =>
  Object.keys(webhookEvents).filter((event) =>
    pattern.endsWith('.*') ? event.startsWith(pattern.slice(0, -1)) : event === pattern,
  )

export interface NoticeEvent {
  key: string
  label: string
  group: string
}

const notice = (key: string, label: string, group: string): NoticeEvent => ({ key, label, group })

/** What people can be written about. */
export const noticeEvents: readonly NoticeEvent[] = [
  notice('invoice.paid', 'Invoice paid', 'Sales'),
  notice('invoice.overdue', 'Invoice overdue', 'Sales'),
  notice('bill.due', 'Bill due soon', 'Purchases'),
  notice('bill.approved', 'Bill approved', 'Purchases'),
  notice('low_stock', 'Low stock', 'Inventory'),
  notice('reconciliation.drift', 'Reconciliation drift', 'Banking'),
  notice('approval.requested', 'Approval requested', 'Workflow'),
  notice('payroll.run', 'Payroll run', 'Payroll'),
  notice('period.closing', 'Period closing soon', 'Accounting'),
  notice('report.ready', 'Scheduled report ready', 'Reports'),
  notice('tax.filing_due', 'Tax filing due', 'Tax'),
]

/**
 * The events that the database tells of with `app.tell_finance`, and when. Whoever adds one there adds it
 * here; the settings say of all others that nothing reports them yet.
 */
const toldEvents: Record<string, string> = {
  'invoice.created': 'when one is written',
  'invoice.sent': 'when one is sent',
  'invoice.paid': 'when all of it is paid',
  'invoice.overdue': 'the morning after it was due',
  'bill.received': 'when one is posted',
  'bill.approved': 'when it is approved',
  'bill.paid': 'when all of it is paid',
  'bill.due': 'three days before',
  'bill.overdue': 'the morning after it was due',
  'payment.received': 'when a customer pays',
  low_stock: 'at the reorder point',
  'approval.requested': 'when somebody asks',
  'journal.posted': 'when an entry is posted',
  'reconciliation.completed': 'when a month is signed off',
  'reconciliation.drift': 'when a sealed month or its archive was changed',
  'period.closing': 'when the books are closed',
  'payroll.run': 'when a pay run is paid',
  'report.ready': 'when one was mailed',
  'tax.filing_due': 'when a tax period is over',
}
export const isTold = (event: string): boolean => event in toldEvents
export const toldWhen = (event: string): string => toldEvents[event] ?? 'not reported yet'

/** Told of without being asked for. */
const ownNotices: Record<string, string> = { 'invoice.unsent': 'Invoice not mailed' }

export const eventLabel = (event: string): string =>
  ownNotices[event] ??
  (webhookEvents as Record<string, string>)[event] ??
  noticeEvents.find(({ key }) => key === event)?.label ??
  capitalize(event)
