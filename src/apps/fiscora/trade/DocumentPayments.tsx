import { useQuery } from '@tanstack/react-query'
import { Trash2, Undo2 } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { capitalize } from '#lib/text.ts'
import { useFinanceFormats } from '../frame/formats.ts'
import { useTakeBack } from '../kit/useConfirmOn.tsx'
import { EntryAmount } from '../ledger/journal/EntryAmount.tsx'
import { deleteDocumentPayment, takeBackCredit } from './documents.ts'

interface DocumentPaymentsProps {
  kind: 'invoice' | 'bill'
  /** Of the document, to find the credits that were used on it. */
  documentId: string
  payments: readonly {
    id: string
    amount: number
    payment_date: string
    payment_method: string | null
    reference: string | null
    account: { name: string } | null
    journal_entry_id: string | null
    /** Paid with others: the run is taken back as a whole. */
    payment_run_id?: string | null
  }[]
  currency: string
  canDelete: boolean
}

/** The credits that were used on a document. */
const creditsOn = (kind: 'invoice' | 'bill', id: string) =>
  tableQuery({
    key: ['fiscora-credits-on', id],
    tables: ['ledgra_credit_uses'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('ledgra_credit_uses')
          .select(
            'id, date, amount, journal_entry_id, note:ledgra_credit_notes (credit_number), retainer:ledgra_retainers (retainer_number), credit:ledgra_vendor_credits (credit_number)',
          )
          .eq(kind === 'invoice' ? 'invoice_id' : 'bill_id', id)
          .order('date')
          .order('id')
          .abortSignal(signal),
      ) ?? [],
  })

/** What was paid on a document, each payment with the way to take it back. */
export function DocumentPayments({
  kind,
  documentId,
  payments,
  currency,
  canDelete,
}: DocumentPaymentsProps) {
  const formats = useFinanceFormats()
  const askToTakeBack = useTakeBack()
  const { data: credits = [] } = useQuery(creditsOn(kind, documentId))
  if (payments.length + credits.length === 0) return null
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
            <EntryAmount
              amount={formats.money(payment.amount, currency)}
              entryId={payment.journal_entry_id}
            />
            {canDelete && !payment.payment_run_id && (
              <IconButton
                icon={Trash2}
                size="icon-sm"
                label={`Delete payment of ${formats.money(payment.amount, currency)}`}
                onClick={async () => {
                  const agreed = await askToTakeBack(
                    {
                      title: 'Delete this payment?',
                      description: `Its entry is reversed, and the ${kind} is open for the amount again.`,
                      confirmLabel: 'Delete payment',
                    },
                    payment.journal_entry_id,
                  )
                  if (agreed) await deleteDocumentPayment(kind, payment.id, agreed)
                }}
              />
            )}
          </li>
        ))}
        {credits.map(({ id, date, amount, note, retainer, credit, journal_entry_id }) => (
          <li key={id} className="flex h-10 items-center gap-4 px-3">
            <span className="w-28">{formats.day(date)}</span>
            <span className="min-w-0 flex-1 truncate text-muted-foreground">
              {note && `Credit note ${note.credit_number}`}
              {retainer && `Retainer ${retainer.retainer_number}`}
              {credit && `Vendor credit ${credit.credit_number}`}
            </span>
            <EntryAmount amount={formats.money(amount, currency)} entryId={journal_entry_id} />
            {canDelete && (
              <IconButton
                icon={Undo2}
                size="icon-sm"
                label={`Take credit of ${formats.money(amount, currency)} back`}
                onClick={async () => {
                  const agreed = await askToTakeBack(
                    {
                      title: 'Take this credit back?',
                      description: `The ${kind} is open for the amount again, and the credit can be used elsewhere.`,
                      confirmLabel: 'Take back',
                    },
                    journal_entry_id,
                  )
                  if (agreed) await takeBackCredit(id, agreed)
                }}
              />
            )}
          </li>
        ))}
      </ul>
    </section>
  )
}
