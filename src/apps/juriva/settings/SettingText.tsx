import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { usePracticeSettings } from './usePracticeSettings.ts'

interface SettingTextProps {
  name: string
  label: string
  help: string
  placeholder?: string
  /** Puts what was typed into the form in which it is stored. */
  tidy?: (text: string) => string
}

/** Stored once its writer leaves the field. */
export function SettingText({ name, label, help, placeholder, tidy }: SettingTextProps) {
  const { getSetting, setSetting, canChange } = usePracticeSettings()
  const draft = useDraft(String(getSetting(name) ?? ''), (text) =>
    setSetting(name, tidy ? tidy(text) : text.trim()),
  )
  return (
    <Field layout="row" label={label} help={help}>
      <Input
        className="w-60"
        maxLength={200}
        placeholder={placeholder}
        disabled={!canChange}
        {...draft}
      />
    </Field>
  )
}
