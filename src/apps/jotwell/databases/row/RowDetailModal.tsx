import { format } from 'date-fns'
import { Copy, FileText, Trash2 } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { DialogBody, Sheet } from '#core/ui/Dialog.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { rowTitle } from '#lib/databases/model.ts'
import type { InlineDatabase } from '../useInlineDatabase.ts'
import { RowDetailFields } from './RowDetailFields.tsx'

interface RowDetailModalProps {
  table: InlineDatabase
  rowId: string | undefined
  canEdit: boolean
  onClose: () => void
}

const when = (moment: string) => format(new Date(moment), "MMM d, yyyy 'at' h:mm a")

/** One row as a form, with room for long texts. */
export function RowDetailModal({ table, rowId, canEdit, onClose }: RowDetailModalProps) {
  const { open } = useFrame()
  const [busy, run] = useBusy()
  const row = table.rows.find(({ id }) => id === rowId)
  if (!row) return null
  const title = rowTitle(table, row.id)
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete “${title}”?`,
      description: 'This action cannot be undone.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (!agreed) return
    table.deleteRows(new Set([row.id]))
    onClose()
  }
  const openPage = async () => {
    const pageId = await table.ensureRowPage(row, title)
    if (pageId) open(pageId)
  }
  return (
    <Sheet open onOpenChange={onClose} title={title} size="md">
      <div className="flex gap-1 px-3 pb-3">
        {(canEdit || row.page_id) && (
          <Button variant="ghost" size="sm" onClick={() => run(openPage)}>
            <FileText aria-hidden /> Open as page
          </Button>
        )}
        {canEdit && (
          <>
            <Button
              variant="ghost"
              size="sm"
              onClick={() => {
                table.duplicateRows([row])
                onClose()
              }}
            >
              <Copy aria-hidden /> Duplicate
            </Button>
            <Button variant="ghost" size="sm" disabled={busy} onClick={() => run(remove)}>
              <Trash2 aria-hidden /> Delete
            </Button>
          </>
        )}
      </div>
      <DialogBody>
        <RowDetailFields table={table} row={row} canEdit={canEdit} />
      </DialogBody>
      <footer className="flex justify-between gap-4 px-5 pt-3 pb-4 text-muted-foreground text-xs">
        <span>Created {when(row.created_at)}</span>
        <span>Updated {when(row.updated_at)}</span>
      </footer>
    </Sheet>
  )
}
