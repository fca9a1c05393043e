import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { roundTo } from '#lib/number.ts'
import { plural } from '#lib/text.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { PostedEntryLink } from '../ledger/journal/PostedEntryLink.tsx'
import { periodText } from './periodText.ts'
import { moveTaxReturn, nextStatus, returnTypes, type TaxReturn, totalsOf } from './taxReturns.ts'

interface TaxReturnDialogProps {
  taxReturn: TaxReturn
  onClose: () => void
}

/** What a return says and how it comes about, with the step that follows. */
export function TaxReturnDialog({ taxReturn, onClose }: TaxReturnDialogProps) {
  const canPost = useMay('accounting.post')
  const [reference, setReference] = useState('')
  const next = canPost ? nextStatus[taxReturn.status] : undefined
  const title = returnTypes[taxReturn.return_type] ?? taxReturn.return_type
  const description = periodText(taxReturn.period_start, taxReturn.period_end)

  if (!next) {
    return (
      <Dialog open onOpenChange={onClose} title={title} description={description} size="sm">
        <DialogBody>
          <Breakdown taxReturn={taxReturn} />
        </DialogBody>
        <DialogFooter>
          <DialogClose>Close</DialogClose>
        </DialogFooter>
      </Dialog>
    )
  }
  const move = async () => {
    const moved = await moveTaxReturn(taxReturn, reference)
    if (moved.status !== next) {
      throw new Error(
        'The books have changed since this return was computed. Look at its new totals, then file it.',
      )
    }
  }
  return (
    <FormDialog
      title={title}
      description={description}
      size="sm"
      submitLabel={`Mark ${next}`}
      onSubmit={move}
      onClose={onClose}
    >
      <Breakdown taxReturn={taxReturn} />
      {next === 'filed' ? (
        <Field
          label="Filing reference"
          optional
          help="Filing sets the tax on purchases off against the tax on sales. The account for tax on sales then holds what you owe."
        >
          <Input value={reference} onValueChange={setReference} />
        </Field>
      ) : (
        <p className="text-muted-foreground">
          The payment itself is booked with the bank transaction, against the account for tax on
          sales.
        </p>
      )}
    </FormDialog>
  )
}

function Breakdown({ taxReturn }: { taxReturn: TaxReturn }) {
  const { money } = useFinanceFormats()
  const { salesSubtotal, taxCollected, invoiceCount, outputTax, inputTax, netDue, lateEntries } =
    totalsOf(taxReturn)
  const others = roundTo(outputTax - taxCollected, 3)
  const rows: [label: string, amount: number, look?: string][] = [
    [`Sales on ${invoiceCount} ${invoiceCount === 1 ? 'invoice' : 'invoices'}`, salesSubtotal],
    ['Tax on these', taxCollected],
    ...(others ? [['Other tax on sales, such as credit notes', others] as [string, number]] : []),
    ['Tax on purchases', -inputTax],
    [netDue < 0 ? 'To reclaim' : 'To pay', Math.abs(netDue), 'font-semibold'],
  ]
  return (
    <div className="rounded-lg border">
      <dl className="divide-y">
        {rows.map(([label, amount, look]) => (
          <div key={label} className={cn('flex justify-between gap-4 px-3 py-2', look)}>
            <dt className={look ? undefined : 'text-muted-foreground'}>{label}</dt>
            <dd className="tabular-nums">{money(amount + 0)}</dd>
          </div>
        ))}
      </dl>
      {lateEntries > 0 && (
        <p className="border-t px-3 py-2 text-muted-foreground">
          With the tax of {plural(lateEntries, 'entry', 'entries')} posted into an earlier period
          after its return was filed.
        </p>
      )}
      {taxReturn.journal_entry_id && (
        <p className="border-t px-3 py-2">
          <PostedEntryLink id={taxReturn.journal_entry_id}>Show the entry</PostedEntryLink>
        </p>
      )}
    </div>
  )
}
