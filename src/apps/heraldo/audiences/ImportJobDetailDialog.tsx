/*
 * Shows the outcome of one import job in a dialog: figures for its rows, facts about the file, a
 * progress bar, and tags, audience and errors where there are some. Everything is worked out from
 * the job passed in, so nothing is fetched here.
 */
import type { Row } from '#core/data/client.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { formatFileSize } from '#lib/fileSize.ts'
import { readList, readObject } from '#lib/read.ts'

interface ImportJobDetailDialogProps {
  job: Row<'heraldo_import_jobs'>
  onClose: () => void
}

/** What became of the rows of one file. */
export function ImportJobDetailDialog({ job, onClose }: ImportJobDetailDialogProps) {
  // A total of 0 or null gives 0 instead of a division by zero. With 450 of 1200 rows imported it
  // is 37.5, rounded to 38. Skipped rows and duplicates don't count as imported, so a finished job
  // can stay below 100.
  const progress = job.total_rows ? Math.round((job.imported / job.total_rows) * 100) : 0
  // The log is loosely typed JSON, so its entries are read as objects and their fields turned into
  // strings when shown. The heading counts all of them, while the list stops after ten.
  const errors = readList(job.error_log).map(readObject)
  // The const assertion keeps each entry a pair of label and number; without it both would widen
  // to a union of the two.
  const counts = [
    ['Total Rows', job.total_rows],
    ['Imported', job.imported],
    ['Skipped', job.skipped],
    ['Duplicates', job.duplicates],
    ['Errors', job.errors],
  ] as const
  // Shows the stored status with spaces, so "completed_with_errors" reads "completed with errors".
  // The "stopped" that ImportList derives doesn't appear here.
  const words = [
    ['Status', job.status.replaceAll('_', ' ')],
    ['Source', job.source],
    ['File', job.file_name ?? '—'],
    ['File Size', formatFileSize(job.file_size)],
  ] as const
  return (
    <Dialog open onOpenChange={onClose} title={job.name}>
      <DialogBody className="flex flex-col gap-4 pb-5">
        <FigureRow>
          {counts.map(([label, value]) => (
            <Figure key={label} label={label} value={writeFigure(value)} />
          ))}
        </FigureRow>
        <dl className="grid grid-cols-2 gap-x-6 gap-y-2">
          {words.map(([label, value]) => (
            <div key={label} className="flex justify-between gap-3">
              <dt className="text-muted-foreground">{label}</dt>
              <dd className="min-w-0 truncate">{value}</dd>
            </div>
          ))}
        </dl>
        <div>
          <p className="mb-1.5 flex justify-between">
            Import Progress <span className="tabular-nums">{progress}%</span>
          </p>
          <Bar fraction={progress / 100} />
        </div>
        {job.tag_imports.length > 0 && (
          <p className="flex flex-wrap items-center gap-1.5">
            Tags Applied
            {job.tag_imports.map((tag) => (
              <Badge key={tag} tone="outline">
                {tag}
              </Badge>
            ))}
          </p>
        )}
        {job.audience_name && <p>Audience: {job.audience_name}</p>}
        {errors.length > 0 && (
          <section>
            <h3 className="font-medium">Error Log ({errors.length})</h3>
            <ul className="mt-1 max-h-40 overflow-y-auto rounded-md border px-3 py-2 text-xs">
              {errors.slice(0, 10).map((error) => (
                <li key={String(error.row)}>
                  Row {String(error.row)}: {String(error.message)}
                </li>
              ))}
            </ul>
          </section>
        )}
      </DialogBody>
    </Dialog>
  )
}
