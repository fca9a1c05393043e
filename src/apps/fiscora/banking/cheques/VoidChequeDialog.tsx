import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import type { Cheque } from './cheques.ts'

interface VoidChequeDialogProps {
  cheque: Cheque
  onVoid: (reason: string) => Promise<unknown>
  onClose: () => void
}

export function VoidChequeDialog({ cheque, onVoid, onClose }: VoidChequeDialogProps) {
  const [reason, setReason] = useState('')
  return (
    <FormDialog
      title={`Void cheque ${cheque.cheque_number ?? `to ${cheque.payee}`}`}
      submitLabel="Void cheque"
      size="sm"
      destructive
      onSubmit={async () => void (await onVoid(reason))}
      onClose={onClose}
    >
      <Field label="Reason">
        <Input value={reason} placeholder="e.g. Lost in the post" onValueChange={setReason} />
      </Field>
    </FormDialog>
  )
}
