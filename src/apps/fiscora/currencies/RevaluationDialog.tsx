import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import { addDays } from '#lib/day.ts'
import { roundTo, sum } from '#lib/number.ts'
import { useMay } from '../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../frame/formats.ts'
import { PostedEntryLink } from '../ledger/journal/PostedEntryLink.tsx'
import { type Position, postRevaluation, type Revaluation } from './revaluations.ts'

const kinds = { invoices: 'Open invoices', bills: 'Open bills', bank: 'Bank accounts' }

/** By kind and currency; who it is open with makes no difference to its worth. */
function grouped(positions: readonly Position[]): Position[] {
  const groups = Map.groupBy(positions, ({ kind, currency }) => `${kind} ${currency}`)
  return [...groups.values()].map((group) => ({
    ...group[0]!,
    amount: sum(group.map(({ amount }) => amount)),
    booked: sum(group.map(({ booked }) => booked)),
    gain: group[0]!.rate === null ? null : sum(group.map(({ gain }) => gain ?? 0)),
  }))
}

interface RevaluationDialogProps {
  revaluation: Revaluation
  onClose: () => void
}

/** What a revaluation found, and the one step that books it. */
export function RevaluationDialog({ revaluation, onClose }: RevaluationDialogProps) {
  const { day } = useFinanceFormats()
  const canPost = useMay('accounting.post')
  const title = `Open balances on ${day(revaluation.day)}`
  const findings = <Findings revaluation={revaluation} />
  if (revaluation.isPosted || !canPost || revaluation.positions.length === 0) {
    return (
      <Dialog open onOpenChange={onClose} title={title} size="lg">
        <DialogBody className="flex flex-col gap-4">{findings}</DialogBody>
        <DialogFooter>
          <DialogClose>Close</DialogClose>
        </DialogFooter>
      </Dialog>
    )
  }
  return (
    <FormDialog
      title={title}
      size="lg"
      submitLabel="Post"
      className="grid-cols-1"
      onSubmit={() => postRevaluation(revaluation.id)}
      onClose={onClose}
    >
      {findings}
      <p className="text-muted-foreground">
        Posting books the difference on {day(revaluation.day)} and takes it back on{' '}
        {day(addDays(revaluation.day, 1))}. It becomes real with the payment.
      </p>
    </FormDialog>
  )
}

function Findings({ revaluation }: { revaluation: Revaluation }) {
  const { money } = useFinanceFormats()
  const rows = grouped(revaluation.positions)
  const missing = [
    ...new Set(rows.filter(({ rate }) => rate === null).map(({ currency }) => currency)),
  ]
  if (rows.length === 0) {
    return (
      <p className="py-6 text-center text-muted-foreground">
        Nothing was open in another currency.
      </p>
    )
  }
  return (
    <>
      {missing.length > 0 && (
        <Notice tone="warning">
          No rate is known for {missing.join(', ')} on this day, so these balances are left as they
          are. Add a rate and revalue again.
        </Notice>
      )}
      <ScrollArea className="rounded-lg border">
        <table className="w-full [&_td]:px-3 [&_td]:py-2 [&_th]:px-3 [&_th]:py-2 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
          <thead>
            <tr className="border-b text-left">
              <th>Balance</th>
              <th className="text-right">Amount</th>
              <th className="text-right">In the books</th>
              <th className="text-right">Rate</th>
              <th className="text-right">Gain or loss</th>
            </tr>
          </thead>
          <tbody className="divide-y">
            {rows.map(({ kind, currency, amount, booked, rate, gain }) => (
              <tr
                key={kind + currency}
                className="[&_td:not(:first-child)]:text-right tabular-nums"
              >
                <td>{kinds[kind]}</td>
                <td>{money(amount, currency)}</td>
                <td>{money(roundTo(booked, 3))}</td>
                <td>{rate ?? '—'}</td>
                <td>{gain === null ? '—' : money(roundTo(gain, 3) + 0)}</td>
              </tr>
            ))}
          </tbody>
          <tfoot>
            <tr className="border-t font-semibold">
              <td colSpan={4}>{revaluation.gain < 0 ? 'Unrealised loss' : 'Unrealised gain'}</td>
              <td className="text-right tabular-nums">{money(roundTo(revaluation.gain, 3) + 0)}</td>
            </tr>
          </tfoot>
        </table>
      </ScrollArea>
      {revaluation.entryId && (
        <PostedEntryLink id={revaluation.entryId}>Show the entry</PostedEntryLink>
      )}
    </>
  )
}
