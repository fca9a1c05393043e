import { Copy, RefreshCw } from 'lucide-react'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'

interface SecretFieldProps {
  /** Empty for a webhook whose secret was shown when it was made. */
  value: string
  onRenew: () => void
}

/** With what a webhook's messages are signed. It shows only while it is made. */
export const SecretField = ({ value, onRenew }: SecretFieldProps) => (
  <Field
    label="Secret"
    className="col-span-2"
    help={
      value
        ? 'Copy it now: it won’t be shown again. Every message is signed with it in the header X-Webhook-Signature.'
        : 'It was shown when it was made. A new one takes its place at once.'
    }
  >
    {value ? (
      <div className="flex items-center gap-2">
        <Input readOnly value={value} className="font-mono text-xs" />
        <IconButton
          type="button"
          icon={Copy}
          label="Copy secret"
          onClick={() => copyText(value, 'Secret copied')}
        />
      </div>
    ) : (
      <Button type="button" variant="outline" size="sm" className="self-start" onClick={onRenew}>
        <RefreshCw aria-hidden /> Make a new secret
      </Button>
    )}
  </Field>
)
