/*
 * Offers a button that opens a dialog of deleted recordings, each with a way to bring it back.
 * Nothing is rendered while the query has no data or an empty list, so neither loading nor failure
 * is shown.
 */
import { useQuery } from '@tanstack/react-query'
import { Undo2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { writeLength } from '../parts/length.ts'
import { deletedRecordings, restoreRecordings } from '../records/recordings.ts'

/** The way back to what somebody deleted by mistake. Nothing where nothing was. */
export function DeletedRecordings({ workspaceId }: { workspaceId: string | undefined }) {
  const { shortMoment } = useNotation()
  // The empty list stands in until data arrives, so the length check needs no case for undefined.
  const { data: deleted = [] } = useQuery(deletedRecordings(workspaceId))
  // The dialog is mounted only while this is true and is then passed as open, so any change it
  // reports means closing.
  const [isOpen, setOpen] = useState(false)
  // Has to come after the hooks, which React needs called in the same order on each render. It
  // also takes an open dialog off the screen once the list is empty.
  if (deleted.length === 0) return null
  return (
    <>
      <Button variant="ghost" onClick={() => setOpen(true)}>
        <Undo2 aria-hidden /> Deleted
      </Button>
      {isOpen && (
        <Dialog
          open
          onOpenChange={() => setOpen(false)}
          title="Deleted recordings"
          description="A day after they were deleted, they are gone for good."
        >
          <DialogBody>
            <ul className="divide-y rounded-lg border">
              {deleted.map(({ id, title, duration_seconds, deleted_at }) => (
                <li key={id} className="flex min-h-12 items-center gap-3 px-3 py-2">
                  <div className="min-w-0 flex-1">
                    <p dir="auto" className="truncate">
                      {title}
                    </p>
                    <p className="text-muted-foreground text-xs">
                      Deleted {shortMoment(deleted_at)}
                      {duration_seconds ? ` · ${writeLength(duration_seconds)}` : ''}
                    </p>
                  </div>
                  <Button variant="outline" size="sm" onClick={() => restoreRecordings([id])}>
                    Bring back
                  </Button>
                </li>
              ))}
            </ul>
          </DialogBody>
          <div className="h-5" />
        </Dialog>
      )}
    </>
  )
}
