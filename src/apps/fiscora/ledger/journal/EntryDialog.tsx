import { useQuery } from '@tanstack/react-query'
import { Undo2 } from 'lucide-react'
import { useState } from 'react'
import { RecordLink } from '#core/apps/RecordLink.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { ScrollArea } from '#core/ui/ScrollArea.tsx'
import { journalTotals } from '#lib/ledger/journal.ts'
import { sum } from '#lib/number.ts'
import { useMay } from '../../access/CapabilityGate.tsx'
import { useFinanceFormats } from '../../frame/formats.ts'
import { EntryAttachments } from './EntryAttachments.tsx'
import { EntryPapers } from './EntryPapers.tsx'
import { EntryStatus } from './EntryStatus.tsx'
import { entryOf, type JournalEntry, type JournalLineView, linesOf } from './entries.ts'
import { ReverseDialog } from './ReverseDialog.tsx'
import { sourceLabel } from './sourceLabel.ts'
import { useEntryPlace } from './useEntryPlace.ts'

/** An entry as it stands in the books, with its way back and its way out. */
export function EntryDialog({ entry, onClose }: { entry: JournalEntry; onClose: () => void }) {
  const formats = useFinanceFormats()
  const canEdit = useMay('accounting.edit')
  const canPost = useMay('accounting.post')
  const lines = useQuery(linesOf(entry.id))
  const [isReversing, setIsReversing] = useState(false)
  const [, open] = useEntryPlace()
  const money = (amount: number) => (amount ? formats.money(amount, entry.currency) : '')
  /** Below a foreign amount, what it is in the books. */
  const inBooks = (amount: number) =>
    entry.currency && amount > 0 ? (
      <div className="text-muted-foreground text-xs">{formats.money(amount)}</div>
    ) : null
  const isReversal = entry.source_type === 'reversal'
  /** The entry that this one takes back, or that takes this one back. */
  const other = isReversal ? entry.source_id : entry.reversal_id
  const otherNumber = useQuery(entryOf(other)).data?.entry_number

  const reverse: Command = {
    id: `journal.reverse.${entry.id}`,
    label: 'Reverse',
    icon: Undo2,
    run: () => setIsReversing(true),
  }

  return (
    <Dialog
      open
      onOpenChange={onClose}
      size="lg"
      title={
        <span className="flex items-center gap-3">
          {entry.entry_number ?? 'Draft'}
          <span className="font-normal text-sm">
            <EntryStatus entry={entry} />
          </span>
        </span>
      }
      description={entry.description}
    >
      <DialogBody className="flex flex-col gap-5">
        <dl className="flex flex-wrap gap-x-8 gap-y-3 [&_dt]:text-muted-foreground [&_dt]:text-xs">
          <div>
            <dt>Date</dt>
            <dd>{formats.day(entry.date)}</dd>
          </div>
          <div>
            <dt>From</dt>
            <dd>
              {entry.source_type === 'stock_compensation' && entry.source_id ? (
                <RecordLink table="sharewick_journal_postings" id={entry.source_id}>
                  {sourceLabel(entry.source_type)}
                </RecordLink>
              ) : (
                sourceLabel(entry.source_type)
              )}
            </dd>
          </div>
          <EntryPapers entryId={entry.id}>
            {(links) => (
              <div>
                <dt>For</dt>
                <dd>{links}</dd>
              </div>
            )}
          </EntryPapers>
          <EntryPapers entryId={entry.id} atBank>
            {(links) => (
              <div>
                <dt>Bank line</dt>
                <dd>{links}</dd>
              </div>
            )}
          </EntryPapers>
          {entry.reference && (
            <div>
              <dt>Reference</dt>
              <dd>{entry.reference}</dd>
            </div>
          )}
          {entry.currency && entry.exchange_rate && (
            <div>
              <dt>Exchange rate</dt>
              <dd>
                {formats.figure(entry.exchange_rate)} {entry.currency} for one {formats.currency}
              </dd>
            </div>
          )}
          {other && (
            <div>
              <dt>{isReversal ? 'Takes back' : 'Reversed by'}</dt>
              <dd>
                <button
                  type="button"
                  onClick={() => open(other)}
                  className="text-primary hover:underline"
                >
                  {otherNumber ?? '…'}
                </button>
              </dd>
            </div>
          )}
        </dl>
        <QueryView query={lines} failure="The lines could not be loaded.">
          {(rows) => {
            const { totalDebits, totalCredits } = journalTotals(rows)
            return (
              <ScrollArea className="rounded-lg border">
                <table className="w-full [&_td]:px-3 [&_td]:py-2 [&_th]:px-3 [&_th]:py-2 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
                  <thead>
                    <tr className="border-b text-left">
                      <th>Account</th>
                      <th className="max-sm:hidden">Memo</th>
                      <th className="text-right">Debit</th>
                      <th className="text-right">Credit</th>
                    </tr>
                  </thead>
                  <tbody className="divide-y">
                    {rows.map((line) => (
                      <tr key={line.id}>
                        <td>
                          <span className="mr-2 text-muted-foreground text-xs tabular-nums">
                            {line.account_code}
                          </span>
                          {line.account_name}
                          <span className="block text-muted-foreground text-xs sm:hidden">
                            {line.description}
                          </span>
                          <LineTags line={line} />
                        </td>
                        <td className="text-muted-foreground max-sm:hidden">{line.description}</td>
                        <td className="text-right tabular-nums">
                          {money(line.debit)}
                          {inBooks(line.base_debit)}
                        </td>
                        <td className="text-right tabular-nums">
                          {money(line.credit)}
                          {inBooks(line.base_credit)}
                        </td>
                      </tr>
                    ))}
                  </tbody>
                  <tfoot>
                    <tr className="border-t font-semibold">
                      <td>Total</td>
                      <td className="max-sm:hidden" />
                      <td className="text-right tabular-nums">
                        {money(totalDebits)}
                        {inBooks(sum(rows.map((line) => line.base_debit)))}
                      </td>
                      <td className="text-right tabular-nums">
                        {money(totalCredits)}
                        {inBooks(sum(rows.map((line) => line.base_credit)))}
                      </td>
                    </tr>
                  </tfoot>
                </table>
              </ScrollArea>
            )
          }}
        </QueryView>
        {entry.notes && <p className="whitespace-pre-line">{entry.notes}</p>}
        <EntryAttachments entry={entry} canEdit={canEdit} />
      </DialogBody>
      <DialogFooter>
        {canPost && entry.is_posted && !entry.reversal_id && !isReversal && (
          <CommandButton command={reverse} className="mr-auto" />
        )}
        <DialogClose>Close</DialogClose>
      </DialogFooter>
      {isReversing && <ReverseDialog entry={entry} onClose={() => setIsReversing(false)} />}
    </Dialog>
  )
}

/** Whom and what a line is about, below its account. */
function LineTags({ line }: { line: JournalLineView }) {
  const tags = [
    line.contact_name,
    line.project_name,
    line.class_label,
    line.cost_center_label,
    line.location_label,
  ].filter(Boolean)
  if (tags.length === 0) return null
  return <div className="text-muted-foreground text-xs">{tags.join(', ')}</div>
}
