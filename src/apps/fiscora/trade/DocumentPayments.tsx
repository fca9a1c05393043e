import { Trash2 } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { capitalize } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { deleteDocumentPayment } from './documents.ts'

interface DocumentPaymentsProps {
  kind: 'invoice' | 'bill'
  payments: readonly {
    id: string
    amount: number
    payment_date: string
    payment_method: string | null
    reference: string | null
    account: { name: string } | null
    /** Paid with others: the run is taken back as a whole. */
    payment_run_id?: string | null
  }[]
  currency: string
  canDelete: boolean
}

/** What was paid on a document, each payment with the way to take it back. */
export function DocumentPayments({ kind, payments, currency, canDelete }: DocumentPaymentsProps) {
  const formats = useFinanceFormats()
  const confirm = useConfirm()
  if (payments.length === 0) return null
  return (
    <section className="flex shrink-0 flex-col gap-2">
      <h3 className="font-semibold">Payments</h3>
      <ul className="divide-y rounded-lg border bg-card">
        {payments.map((payment) => (
          <li key={payment.id} className="flex h-10 items-center gap-4 px-3">
            <span className="w-28">{formats.day(payment.payment_date)}</span>
            <span className="min-w-0 flex-1 truncate text-muted-foreground">
              {[
                capitalize((payment.payment_method ?? '').replaceAll('_', ' ')),
                payment.reference,
                payment.account?.name,
              ]
                .filter(Boolean)
                .join(' · ')}
            </span>
            <span className="tabular-nums">{formats.money(payment.amount, currency)}</span>
            {canDelete && !payment.payment_run_id && (
              <IconButton
                icon={Trash2}
                size="icon-sm"
                label={`Delete payment of ${formats.money(payment.amount, currency)}`}
                onClick={async () => {
                  const agreed = await confirm({
                    title: 'Delete this payment?',
                    description: `Its entry is reversed, and the ${kind} is open for the amount again.`,
                    confirmLabel: 'Delete payment',
                  })
                  if (agreed) await deleteDocumentPayment(kind, payment.id)
                }}
              />
            )}
          </li>
        ))}
      </ul>
    </section>
  )
}
