import { ListTree } from 'lucide-react'
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import type { RulePreview } from '#lib/banking/rulePreview.ts'
import { amountText } from '#lib/money.ts'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'

interface RulePreviewDialogProps {
  preview: RulePreview
  onRun?: () => unknown
  onClose: () => void
}

/** What a run would do now, line by line. */
export function RulePreviewDialog({ preview, onRun, onClose }: RulePreviewDialogProps) {
  const formats = useFinanceFormats()
  const { rows, consideredCount, unmatchedCount, wouldPostCount } = preview
  const columns = useMemo<Column<RulePreview['rows'][number]>[]>(
    () => [
      {
        id: 'date',
        header: 'Date',
        width: 110,
        cell: ({ txn_date }) => (txn_date ? formats.day(txn_date) : '—'),
      },
      { id: 'line', header: 'Line', cell: (row) => row.txn_description || '—' },
      {
        id: 'amount',
        header: 'Amount',
        width: 110,
        align: 'right',
        cell: (row) => `${row.txn_type === 'credit' ? '+' : '-'}${amountText(row.txn_amount)}`,
      },
      {
        id: 'rule',
        header: 'Rule',
        width: 220,
        cell: (row) => (
          <span className="flex items-center gap-1.5">
            <span className="truncate">{row.rule_name}</span>
            {row.would_auto_post && <Badge tone="primary">posts</Badge>}
          </span>
        ),
      },
    ],
    [formats],
  )
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title="What the rules would do"
      description={`Of ${plural(consideredCount, 'open line')}, ${rows.length} would be classified and ${wouldPostCount} posted. ${unmatchedCount} would be left.`}
      size="lg"
      isLive
    >
      <DialogBody>
        {rows.length === 0 ? (
          <EmptyHint
            icon={ListTree}
            title="No rule fits an open line"
            hint="Make a rule from a line that comes again and again."
          />
        ) : (
          <DataTable
            label="Lines"
            columns={columns}
            rows={rows}
            rowId={({ txn_id }) => txn_id}
            empty={null}
            className="max-h-96"
          />
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
        {onRun && rows.length > 0 && (
          <Button
            onClick={async () => {
              await onRun()
              onClose()
            }}
          >
            Run rules now
          </Button>
        )}
      </DialogFooter>
    </Dialog>
  )
}
