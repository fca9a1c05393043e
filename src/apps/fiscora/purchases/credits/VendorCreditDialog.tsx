import { useQuery } from '@tanstack/react-query'
import { Undo2 } from 'lucide-react'
import { Link } from 'react-router'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { useTakeBack } from '../../kit/useConfirmOn.tsx'
import { PostedEntryLink } from '../../ledger/journal/PostedEntryLink.tsx'
import { takeBackCredit } from '../../trade/documents.ts'
import { usesOfVendorCredit, type VendorCredit } from './vendorCredits.ts'

interface VendorCreditDialogProps {
  credit: VendorCredit
  canPost: boolean
  onClose: () => void
}

/** A credit, and on which bills it was used. */
export function VendorCreditDialog({ credit, canPost, onClose }: VendorCreditDialogProps) {
  const formats = useFinanceFormats()
  const askToTakeBack = useTakeBack()
  const uses = useQuery(usesOfVendorCredit(credit.id)).data ?? []
  const money = (amount: number | null) => formats.money(amount ?? 0, credit.currency)
  const facts = [
    ['Vendor', credit.contact_name ?? '—'],
    ['Issued', formats.day(credit.issue_date)],
    ['Amount', money(credit.amount)],
    ['Remaining', money(credit.amount_remaining)],
  ]
  return (
    <Dialog open onOpenChange={onClose} title={credit.credit_number}>
      <DialogBody className="grid gap-4 pb-5">
        <dl className="grid grid-cols-2 gap-3 [&_dt]:text-muted-foreground [&_dt]:text-xs">
          {facts.map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
        </dl>
        {credit.reason && <p className="whitespace-pre-line">{credit.reason}</p>}
        {credit.journal_entry_id && <PostedEntryLink id={credit.journal_entry_id} />}
        {uses.length > 0 && (
          <ul className="divide-y rounded-lg border">
            {uses.map(({ id, date, amount, bill, bank, journal_entry_id }) => (
              <li key={id} className="flex h-10 items-center gap-4 px-3">
                <span className="w-28">{formats.day(date)}</span>
                {bill ? (
                  <Link
                    to={`/fiscora/bills/${bill.id}`}
                    className="min-w-0 flex-1 truncate text-primary hover:underline"
                  >
                    {bill.bill_number}
                  </Link>
                ) : (
                  <span className="min-w-0 flex-1 truncate">
                    Paid back to {bank?.account_name ?? 'the bank'}
                  </span>
                )}
                <span className="tabular-nums">{money(amount)}</span>
                {canPost && (
                  <IconButton
                    icon={Undo2}
                    size="icon-sm"
                    label={`Take ${money(amount)} back from ${bill?.bill_number ?? 'the bank'}`}
                    onClick={async () => {
                      const agreed = await askToTakeBack(
                        {
                          title: `Take back ${money(amount)}?`,
                          description: 'Its entry is reversed, and the credit can be used again.',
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
        )}
      </DialogBody>
    </Dialog>
  )
}
