import { BookCheck, CircleCheck, CopyCheck, Eye, Link2, ListTree } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { plural } from '#lib/text.ts'
import type { ImportOutcome } from './importStatement.ts'

interface ImportOutcomeViewProps {
  outcome: ImportOutcome
  onClose: () => void
  onShowOpen: () => void
}

/** What became of the file's lines, and how many are left for a person. */
export function ImportOutcomeView({ outcome, onClose, onShowOpen }: ImportOutcomeViewProps) {
  const { added, known, matched, classified, posted, problem } = outcome
  const left = added - matched - classified
  const parts: [count: number, icon: Icon, label: string, help: string][] = [
    [known, CopyCheck, 'already here', 'They came with an earlier file and weren’t added again.'],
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
                  {count.toLocaleString('en')}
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
