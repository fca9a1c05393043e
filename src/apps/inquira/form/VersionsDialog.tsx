/*
 * Lists what was published of one form and puts a chosen version back into the form that is being
 * edited. The versions are read by the form's id, and the names beside them are looked up from the
 * same rows. Restoring keeps an order: ask, build a change from the snapshot with `restoredFrom`,
 * hand it to `update`, tell of it, close. Nothing is published here, so visitors keep seeing the
 * version that `form.version_id` names until someone publishes again.
 */
import { History } from 'lucide-react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { Form, FormChange } from '../records/forms.ts'
import { versions } from '../records/responses.ts'
import { restoredFrom } from './restoreVersion.ts'

interface VersionsDialogProps {
  form: Form
  /**
   * Without it the list can still be read, but no row gets a Restore button.
   */
  update?: (change: FormChange) => unknown
  onClose: () => void
}

/** Everything that was published, to go back to. */
export function VersionsDialog({ form, update, onClose }: VersionsDialogProps) {
  const { query, rows } = versions.useList(form.id)
  // The ids go in as the rows have them, so an author of three versions is named three times.
  const personOf = usePeople(rows.map(({ created_by }) => created_by))
  const { moment } = useNotation()
  const restore = async (snapshot: unknown, number: number) => {
    const isSure = await confirm({
      title: `Go back to version ${number}?`,
      description: 'Visitors see it once you publish. You can take this back.',
      confirmLabel: 'Restore',
    })
    if (!isSure) return
    try {
      // The current form goes in too, because the change is a mix of both: a snapshot with a last
      // day that has passed doesn't bring that day back, the form's own `closesOn` stays. A
      // snapshot that is no object throws before `update` is called, so the form is untouched and
      // the catch below tells of it.
      update?.(restoredFrom(snapshot, form))
      toast.success(`Form restored to Version ${number}`)
      // Reached only when nothing threw. After an error the dialog stays open, and another version
      // can be chosen.
      onClose()
    } catch {
      toast.error('Failed to restore version')
    }
  }
  return (
    <Dialog open isLive size="sm" onOpenChange={onClose} title="Versions">
      <DialogBody>
        <QueryView
          query={query}
          failure="The versions could not be loaded."
          empty={
            <EmptyState
              icon={History}
              title="Nothing was published yet"
              description="Each time you publish, a version stays here."
            />
          }
        >
          {(found) => (
            <ul className="divide-y">
              {found.map(({ id, version_number, form_snapshot, created_at, created_by }) => (
                <li key={id} className="flex items-center gap-3 py-2.5">
                  <span className="min-w-0 flex-1">
                    <span className="flex items-center gap-2 font-medium">
                      Version {version_number}
                      {id === form.version_id && <Badge tone="success">Visitors see this</Badge>}
                    </span>
                    <span className="block truncate text-muted-foreground text-xs">
                      {moment(created_at)} · {personOf(created_by).name}
                    </span>
                  </span>
                  {update && (
                    <Button
                      variant="outline"
                      size="sm"
                      onClick={() => restore(form_snapshot, version_number)}
                    >
                      Restore
                    </Button>
                  )}
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
