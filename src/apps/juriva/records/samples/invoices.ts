/*
 * Builds invoices from tuples on every call, with numbers and due dates that follow today's date.
 */
import { addDays, localToday } from '#lib/day.ts'
import type { LegalInvoice } from '../invoices.ts'

/**
 * The numbers are total, paid and days until due; -6 was due six days ago.
 */
const listed = [
  ['lease', 'Harbour warehouse lease', 'Tidewater Logistics', 'sent', 4200, 0, 21],
  ['patent', 'Folding hinge patent', 'Orrery Instruments', 'partial', 18_600, 9300, 9],
  ['merger', 'Purchase of Fernhill Dairy', 'Alder Foods', 'draft', 12_450, 0, 30],
  ['dismissal', 'Dismissal of a plant manager', 'Ravi Menon', 'overdue', 2860, 0, -6],
  ['archive', 'Trade secrets of a former partner', 'Quayside Estates', 'paid', 7900, 7900, -60],
] as const

/**
 * Numbers count down from 048 to 044 after the current year. The matter makes the id, so each has
 * one invoice.
 */
export const sampleInvoices = (): LegalInvoice[] =>
  listed.map(([matter, title, client, status, total, paid, due], n) => ({
    id: `sample-invoice-${matter}`,
    invoice_number: `INV-${localToday().slice(0, 4)}-${String(48 - n).padStart(3, '0')}`,
    client,
    matter_id: `sample-${matter}`,
    matter: title,
    status,
    total,
    paid,
    credited: 0,
    due_date: addDays(localToday(), due),
    currency: 'USD',
  }))
