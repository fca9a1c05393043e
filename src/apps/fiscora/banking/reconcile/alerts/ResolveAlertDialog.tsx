import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { alertRefusals, shortestResolutionNote } from '#lib/banking/alerts/archiveAlerts.ts'
import { financeToast } from '../../../kit/financeToast.ts'
import { handleAlert, type StoredAlert } from './archiveAlerts.ts'

export function ResolveAlertDialog({
  alert,
  onClose,
}: {
  alert: StoredAlert
  onClose: () => void
}) {
  const { user } = useAuth()
  const [note, setNote] = useState('')
  return (
    <FormDialog
      title="Resolve alert"
      description={alert.message}
      size="sm"
      onSubmit={async () => {
        if (note.trim().length < shortestResolutionNote) {
          return { note: alertRefusals.resolution_note_required }
        }
        await handleAlert(alert, 'resolve', user?.id, note)
        financeToast.success('Alert resolved')
      }}
      onClose={onClose}
    >
      <Field label="How was it settled?" name="note" help="It stays with the alert.">
        <Textarea rows={3} value={note} onChange={(event) => setNote(event.target.value)} />
      </Field>
    </FormDialog>
  )
}
