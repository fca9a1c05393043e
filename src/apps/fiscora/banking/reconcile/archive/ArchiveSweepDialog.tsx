import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Spinner } from '#core/ui/Spinner.tsx'
import { hasMismatch, hasMissing } from '#lib/banking/reconcile/archiveCheck.ts'
import { ArtifactBadge } from './badges.tsx'
import type { SweepResult } from './sweepArchives.ts'

interface ArchiveSweepDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  result?: SweepResult
  isRunning: boolean
  isReArchiving: boolean
  onReArchive: (reportId: string) => void
  onRunSweep: () => void
}

export function ArchiveSweepDialog({
  open,
  onOpenChange,
  result,
  isRunning,
  isReArchiving,
  onReArchive,
  onRunSweep,
}: ArchiveSweepDialogProps) {
  const problems = result?.entries.filter((entry) => hasMismatch(entry) || hasMissing(entry)) ?? []
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title="Archive integrity sweep" isLive>
      <DialogBody>
        {isRunning && !result && (
          <p className="flex items-center gap-2 text-muted-foreground">
            <Spinner /> Verifying sealed reports…
          </p>
        )}
        {result && (
          <>
            <div className="flex flex-wrap gap-2">
              <Badge>{result.scanned} scanned</Badge>
              <Badge tone="success">{result.ok} ok</Badge>
              {result.mismatched > 0 && (
                <Badge tone="destructive">{result.mismatched} mismatched</Badge>
              )}
              {result.missing > 0 && (
                <Badge tone="warning">{result.missing} missing artifact</Badge>
              )}
            </div>
            {result.scanned === 0 ? (
              <p>No sealed reports were found for this company.</p>
            ) : problems.length === 0 ? (
              <p>Every sealed report's archived PDF and XLSX matched its stored SHA-256.</p>
            ) : (
              <ul className="max-h-80 divide-y overflow-y-auto rounded-md border">
                {problems.map((entry) => (
                  <li key={entry.reportId} className="flex items-center gap-3 px-3 py-2">
                    <span className="min-w-0 flex-1">
                      <span className="block truncate">{entry.label}</span>
                      <span className="flex flex-wrap items-center gap-1.5 pt-1">
                        <code className="text-muted-foreground text-xs">
                          {entry.reportId.slice(0, 8)}
                        </code>
                        <ArtifactBadge label="PDF" check={entry.pdf} />
                        <ArtifactBadge label="XLSX" check={entry.xlsx} />
                        {!entry.sealOk && <Badge tone="destructive">Signed data changed</Badge>}
                        {entry.statementOk === false && (
                          <Badge tone="destructive">Statement changed</Badge>
                        )}
                      </span>
                    </span>
                    {entry.sealOk && (
                      <Button
                        size="sm"
                        variant="outline"
                        disabled={isReArchiving}
                        onClick={() => onReArchive(entry.reportId)}
                      >
                        Re-archive
                      </Button>
                    )}
                  </li>
                ))}
              </ul>
            )}
          </>
        )}
      </DialogBody>
      <DialogFooter>
        <DialogClose>Close</DialogClose>
        <Button busy={isRunning} onClick={onRunSweep}>
          {result ? 'Re-run sweep' : 'Run sweep'}
        </Button>
      </DialogFooter>
    </Dialog>
  )
}
