import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { EntryAmount } from '../../ledger/journal/EntryAmount.tsx'
import { takeBackCredit } from '../../trade/documents.ts'
import { type Credit, usesOf } from './credits.ts'

/** On which invoices a credit was used, and what was paid back. Each can be taken back. */
export function CreditUses({ credit }: { credit: Credit }) {
  const { day, money } = useFinanceFormats()
  const askToTakeBack = useTakeBack()
  const canPost = useMay('sales.post')
  const { data: uses = [] } = useQuery(usesOf(credit))
  if (uses.length === 0) return null
  return (
    <section className="flex shrink-0 flex-col gap-2">
      <h3 className="font-semibold">Used</h3>
      <ul className="divide-y rounded-lg border bg-card">
        {uses.map((use) => {
          const amount = money(use.amount, credit.currency)
          return (
            <li key={use.id} className="flex h-10 items-center gap-4 px-3">
              <span className="w-28">{day(use.date)}</span>
              <span className="min-w-0 flex-1 truncate text-muted-foreground">
                {[
                  use.invoice
                    ? `Applied to ${use.invoice.invoice_number}`
                    : `Paid back from ${use.bank?.account_name ?? 'the bank'}`,
                  use.reference,
                ]
                  .filter(Boolean)
                  .join(' · ')}
              </span>
              <EntryAmount amount={amount} entryId={use.journal_entry_id} />
              {canPost && (
                <IconButton
                  icon={Trash2}
                  size="icon-sm"
                  label={`Take back ${amount}`}
                  onClick={async () => {
                    const agreed = await askToTakeBack(
                      {
                        title: `Take back ${amount}?`,
                        description: 'Its entry is reversed, and the credit can be used again.',
                        confirmLabel: 'Take back',
                      },
                      use.journal_entry_id,
                    )
                    if (agreed) await takeBackCredit(use.id, agreed)
                  }}
                />
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}
