/*
 * Maps an invoice's status to its label, icon and tone, for the cards and for the status filter of
 * the invoice list.
 */
import {
  Ban,
  CircleCheck,
  CircleDashed,
  Eye,
  FilePen,
  type LucideIcon,
  Send,
  TriangleAlert,
  Undo2,
} from 'lucide-react'
import type { Tone } from '#core/ui/Badge.tsx'

interface InvoiceStatus {
  label: string
  icon: LucideIcon
  tone: Tone
}

/**
 * The invoice list builds its filter from these entries, so their order here is the order of its
 * options, and a new entry appears there too.
 */
export const invoiceStatuses: Readonly<Record<string, InvoiceStatus>> = {
  draft: { label: 'Draft', icon: FilePen, tone: 'neutral' },
  sent: { label: 'Sent', icon: Send, tone: 'primary' },
  viewed: { label: 'Viewed', icon: Eye, tone: 'primary' },
  partial: { label: 'Part paid', icon: CircleDashed, tone: 'warning' },
  overdue: { label: 'Overdue', icon: TriangleAlert, tone: 'destructive' },
  paid: { label: 'Paid', icon: CircleCheck, tone: 'success' },
  credited: { label: 'Credited', icon: Undo2, tone: 'neutral' },
  cancelled: { label: 'Cancelled', icon: Ban, tone: 'neutral' },
  void: { label: 'Voided', icon: Ban, tone: 'neutral' },
}

/**
 * A status without an entry shows its raw word in neutral colours.
 */
export const invoiceStatusOf = (status: string): InvoiceStatus =>
  invoiceStatuses[status] ?? { label: status, icon: CircleDashed, tone: 'neutral' }
