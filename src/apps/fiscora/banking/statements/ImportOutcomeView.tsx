import { BookCheck, CircleCheck, CopyCheck, Eye, Link2, ListTree, Lock } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'
import type { ImportOutcome } from './importStatement.ts'

interface ImportOutcomeViewProps {
  outcome: ImportOutcome
  currency: string
  onClose: () => void
  onShowOpen: () => void
}

/** What became of the file's lines, and how many are left for a person. */
export function ImportOutcomeView({
  outcome,
  currency,
  onClose,
  onShowOpen,
}: ImportOutcomeViewProps) {
  const { added, known, sealed, matched, classified, posted, problem } = outcome
  const formats = useFinanceFormats()
  const left = added - matched - classified
  const parts: [count: number, icon: Icon, label: string, help: string][] = [
    [known, CopyCheck, 'already here', 'They came with an earlier file and weren’t added again.'],
    [sealed.length, Lock, 'left out', 'They belong to months that are reconciled and sealed.'],
    [matched, Link2, 'matched', 'The books had these movements already.'],
    [posted, BookCheck, 'posted by rules', 'They are in the ledger.'],
    [classified - posted, ListTree, 'classified by rules', 'They are ready to post.'],
    [left, Eye, 'left to review', 'No rule knows them yet.'],
  ]
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={added === 0 ? 'Nothing new in this file' : `Imported ${plural(added, 'transaction')}`}
      isLive
    >
      <DialogBody>
        <ul className="divide-y rounded-lg border">
          {parts
            .filter(([count]) => count > 0)
            .map(([count, Sign, label, help]) => (
              <li key={label} className="flex items-center gap-3 px-3 py-2.5">
                <Sign aria-hidden className="size-4 shrink-0 text-muted-foreground" />
                <span className="w-12 text-right font-semibold tabular-nums">
                  {writeFigure(count)}
                </span>
                <span className="min-w-0 flex-1">
                  <span className="font-medium">{label}</span>
                  <span className="block text-muted-foreground text-xs">{help}</span>
                </span>
              </li>
            ))}
          {left === 0 && added > 0 && (
            <li className="flex items-center gap-3 px-3 py-2.5">
              <CircleCheck aria-hidden className="size-4 shrink-0 text-success" />
              Every line is taken care of.
            </li>
          )}
        </ul>
        {sealed.length > 0 && (
          // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard.
          <ul tabIndex={0} aria-label="Left out" className="max-h-40 divide-y overflow-y-auto">
            {sealed.map(({ date, description, amount, txn_type }, i) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes.
              <li key={i} className="flex gap-3 py-1.5">
                <span className="w-24 shrink-0 text-muted-foreground">{formats.day(date)}</span>
                <span className="min-w-0 flex-1 truncate">{description || '—'}</span>
                <span className="tabular-nums">
                  {formats.money(txn_type === 'credit' ? amount : -amount, currency)}
                </span>
              </li>
            ))}
          </ul>
        )}
        {problem && (
          <Notice tone="warning" title="Not everything could be posted">
            {problem}
          </Notice>
        )}
      </DialogBody>
      <DialogFooter>
        {left > 0 && (
          <Button variant="outline" onClick={onClose}>
            Done
          </Button>
        )}
        <Button onClick={left > 0 ? onShowOpen : onClose}>
          {left > 0 ? `Review ${plural(left, 'line')}` : 'Done'}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
