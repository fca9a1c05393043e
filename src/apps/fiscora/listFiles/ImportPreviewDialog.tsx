import { Upload } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { plural } from '#lib/text.ts'

interface ImportPreviewDialogProps<Row extends object> {
  open: boolean
  onOpenChange: (open: boolean) => void
  rows: readonly Row[]
  errors: readonly string[]
  warnings: readonly string[]
  columns: readonly { key: keyof Row & string; label: string }[]
  /** The plural: "contacts". */
  entityName: string
  onConfirm: (rows: readonly Row[]) => Promise<unknown>
}

/** Shows what a file holds before anything is written. */
export function ImportPreviewDialog<Row extends object>({
  open,
  onOpenChange,
  rows,
  errors,
  warnings,
  columns,
  entityName,
  onConfirm,
}: ImportPreviewDialogProps<Row>) {
  const [isBusy, run] = useBusy()
  const close = (next: boolean) => isBusy || onOpenChange(next)
  return (
    <Dialog
      open={open}
      onOpenChange={close}
      size="lg"
      title={`Import ${entityName} - ${plural(rows.length, 'row')} found`}
    >
      <DialogBody>
        {errors.length > 0 && (
          <Notice tone="destructive" title={plural(errors.length, 'error')}>
            {errors.slice(0, 5).map((error) => (
              <p key={error}>- {error}</p>
            ))}
            {errors.length > 5 && <p>...and {errors.length - 5} more</p>}
            <p>Nothing is imported until they are corrected. Mend the file and choose it again.</p>
          </Notice>
        )}
        {warnings.map((warning) => (
          <Notice key={warning} tone="warning">
            Warning: {warning}
          </Notice>
        ))}
        {rows.length > 0 && (
          <div className="overflow-x-auto rounded-lg border">
            <table className="w-full [&_td]:h-8 [&_td]:max-w-48 [&_td]:truncate [&_td]:px-3 [&_th]:h-8 [&_th]:px-3 [&_th]:font-medium [&_th]:text-muted-foreground [&_th]:text-xs">
              <thead>
                <tr className="border-b text-left">
                  {columns.map(({ key, label }) => (
                    <th key={key}>{label}</th>
                  ))}
                </tr>
              </thead>
              <tbody className="divide-y">
                {rows.slice(0, 10).map((row, index) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a file have no other name.
                  <tr key={index}>
                    {columns.map(({ key }) => (
                      <td key={key}>{String(row[key] ?? '')}</td>
                    ))}
                  </tr>
                ))}
              </tbody>
            </table>
          </div>
        )}
        {rows.length > 10 && (
          <p className="text-muted-foreground text-xs">Showing 10 of {rows.length} rows</p>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" disabled={isBusy} onClick={() => onOpenChange(false)}>
          Cancel
        </Button>
        <Button
          busy={isBusy}
          disabled={errors.length > 0 || rows.length === 0}
          onClick={() =>
            run(async () => {
              await onConfirm(rows)
              onOpenChange(false)
            })
          }
        >
          <Upload aria-hidden />
          Import {rows.length} {entityName}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
