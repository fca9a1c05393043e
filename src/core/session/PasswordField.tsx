import { Eye, EyeOff } from 'lucide-react'
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { PasswordStrengthMeter } from './PasswordStrengthMeter.tsx'

interface PasswordFieldProps {
  label: string
  value: string
  onChange: (value: string) => void
  /** A new password shows how strong it is while it is typed. */
  isNew?: boolean
  autoFocus?: boolean
}

export function PasswordField({ label, value, onChange, isNew, autoFocus }: PasswordFieldProps) {
  const [shown, setShown] = useState(false)
  return (
    <Field label={label} name="password">
      <div className="relative">
        <Input
          type={shown ? 'text' : 'password'}
          autoComplete={isNew ? 'new-password' : 'current-password'}
          className="h-9 pr-10"
          required
          autoFocus={autoFocus}
          value={value}
          onValueChange={onChange}
        />
        <IconButton
          icon={shown ? EyeOff : Eye}
          label={shown ? 'Hide password' : 'Show password'}
          size="icon-sm"
          className="absolute top-1 right-1 text-muted-foreground"
          onClick={() => setShown(!shown)}
        />
      </div>
      {isNew && <PasswordStrengthMeter password={value} />}
    </Field>
  )
}
