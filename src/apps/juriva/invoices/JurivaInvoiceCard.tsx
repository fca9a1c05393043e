/*
 * Shows one invoice as a card: number, status, client and matter, total, due date and, where
 * payment makes sense, a bar of how much was paid. Label, icon and tone come from
 * `invoiceStatusOf`, and the tone then picks the tile colours here. The card holds no state; a
 * click hands the whole invoice to `onSelect`.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import type { LegalInvoice } from '../records/invoices.ts'
import { invoiceStatusOf } from './invoiceStatuses.ts'

/**
 * Keyed by tone rather than by status, so statuses of the same tone share their colours.
 */
const tiles = {
  neutral: 'bg-accent text-muted-foreground',
  primary: 'bg-primary-tint text-primary',
  success: 'bg-success-tint text-success',
  warning: 'bg-warning-tint text-warning',
  destructive: 'bg-destructive-tint text-destructive',
  outline: '',
}

interface JurivaInvoiceCardProps {
  invoice: LegalInvoice
  /**
   * Without it the number's button is disabled and the card is not marked interactive, which makes
   * the card purely for reading.
   */
  onSelect?: (invoice: LegalInvoice) => void
}

/** An invoice with how much of it was paid. */
export function JurivaInvoiceCard({ invoice, onSelect }: JurivaInvoiceCardProps) {
  const { invoice_number, client, matter, status, total, paid, credited, due_date, currency } =
    invoice
  const { label, icon: Icon, tone } = invoiceStatusOf(status)
  const { money, day } = useNotation()
  // A credit lowers what has to be paid, so progress is measured against the rest: a total of 1000
  // with 200 credited leaves 800, and 400 paid is then 50 percent.
  const owed = total - credited
  // An invoice credited in full owes 0 and gets 0 percent, which avoids dividing by zero.
  const share = owed > 0 ? Math.round((paid / owed) * 100) : 0
  // Nothing is expected on a draft or on an invoice that was called off, so those cards leave out
  // the payment part altogether.
  const hasPayment = !['draft', 'cancelled', 'void'].includes(status)
  return (
    <Card interactive={Boolean(onSelect)} className="relative flex flex-col gap-3">
      <div className="flex items-start gap-3">
        <span className={cn('grid size-10 shrink-0 place-items-center rounded-md', tiles[tone])}>
          <Icon aria-hidden className="size-5" />
        </span>
        <div className="min-w-0 flex-1">
          <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
            <button
              type="button"
              disabled={!onSelect}
              onClick={() => onSelect?.(invoice)}
              className="font-semibold after:absolute after:inset-0 after:rounded-lg"
            >
              {invoice_number}
            </button>
            <Badge tone={tone}>{label}</Badge>
          </p>
          <p className="truncate text-muted-foreground">
            {[client, matter].filter(Boolean).join(' · ')}
          </p>
        </div>
        <div className="min-w-25 shrink-0 text-right">
          <p className="font-semibold tabular-nums">{money(total, currency)}</p>
          <p className="text-muted-foreground text-xs">Due {day(due_date)}</p>
        </div>
      </div>
      {hasPayment && (
        <div>
          <p className="mb-1.5 flex justify-between text-xs">
            <span className="text-muted-foreground">
              Payment{credited > 0 && ` · ${money(credited, currency)} credited`}
            </span>
            <span className="tabular-nums">
              {money(paid, currency)} / {money(total, currency)}
            </span>
          </p>
          <Bar fraction={share / 100} />
        </div>
      )}
    </Card>
  )
}
