/*
 * Asks how a set of generated documents was handed over and stores one answer for all of them
 * through markDelivered. The chosen target steers the form: a recipient is asked for, and needed
 * to submit, only while it is 'email'.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FieldGroup } from '#core/ui/FieldGroup.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import { type GeneratedDocument, markDelivered } from '../records/documents.ts'
import { deliveryTargets } from './deliveryTargets.ts'

interface DeliveryDialogProps {
  documents: readonly GeneratedDocument[]
  onClose: () => void
}

/** Notes how documents were handed over. Nothing is sent from here. */
export function DeliveryDialog({ documents: chosen, onClose }: DeliveryDialogProps) {
  // Starts from the target the first document already has, so marking it again offers the earlier
  // choice. With none, it starts at 'email'.
  const [target, setTarget] = useState(chosen[0]?.delivery_target ?? 'email')
  const [recipient, setRecipient] = useState('')
  const isEmail = target === 'email'
  return (
    <FormDialog
      title="Mark as delivered"
      description="This only notes it. Send the file yourself."
      submitLabel="Mark delivered"
      size="md"
      canSubmit={!isEmail || Boolean(recipient.trim())}
      onClose={onClose}
      onSubmit={async () => {
        // One object serves all chosen documents, so they share the same moment. A recipient typed
        // before switching away from email is dropped: delivery_meta is then {}.
        const delivery = {
          delivery_status: 'delivered',
          delivery_target: target,
          delivery_meta: isEmail ? { recipient: recipient.trim() } : {},
          delivered_at: new Date().toISOString(),
        }
        // The last argument is the target in words: 'portal' gives "client portal", and a key that
        // deliveryTargets lacks is passed as it is.
        await markDelivered(
          chosen,
          delivery,
          deliveryTargets[target]?.label.toLowerCase() ?? target,
        )
      }}
    >
      <FieldGroup label="How">
        <OptionCardPicker
          aria-label="How"
          value={target}
          onChange={setTarget}
          options={Object.entries(deliveryTargets).map(([value, option]) => ({ value, ...option }))}
        />
      </FieldGroup>
      {isEmail && (
        <Field label="Recipient email" className="col-span-2">
          <Input
            type="email"
            value={recipient}
            placeholder="name@example.com"
            onValueChange={setRecipient}
          />
        </Field>
      )}
    </FormDialog>
  )
}
