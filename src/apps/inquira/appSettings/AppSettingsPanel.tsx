/*
 * Lets somebody set what new forms begin with on this device, and lists beside it what is not in
 * force. Edits gather in the state of the panel and reach localStorage only through the Save
 * button, after the recipients have been checked. Leaving the panel without saving therefore drops
 * them.
 */
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { languages } from '#lib/forms/languages.ts'
import { recipientsMistake } from '../settings/recipients.ts'
import { retention } from '../settings/retention.ts'
import { type InquiraAppSettings, readAppSettings, storageKey } from './appSettings.ts'

/** A device can't keep these for a server that never hears of them. */
const notInForce: readonly [label: string, says: string][] = [
  ['Sign-in, password or CAPTCHA before a form', 'Whoever has a form’s link can answer it.'],
  ['Restriction to some addresses', 'Forms are open from everywhere.'],
  ['Digests and reports', 'Answers are told in letters, several in one.'],
  ['Tracking by others', 'Nobody outside learns who answers your forms.'],
  ['Styles of your own', 'Colours, fonts and pictures are set under Design.'],
]

export default function AppSettingsPanel() {
  // The function is handed over uncalled: React runs it for the first drawing only and without an
  // argument, so its default parameter reads the storage.
  const [values, setValues] = useState(readAppSettings)
  const [mistake, setMistake] = useState<string>()
  // Builds on the values of the current drawing. Two calls within one event would both start from
  // the same values, and the second would undo the first.
  const change = (next: Partial<InquiraAppSettings>) => setValues({ ...values, ...next })
  const save = () => {
    // The result is stored even when nothing is wrong, which clears the message that an earlier
    // attempt left at the field.
    const wrong = recipientsMistake(values.notificationRecipients)
    setMistake(wrong)
    // Nothing is written while an address is wrong, not even the other fields.
    if (wrong) return toast.error('Please fix invalid email addresses before saving')
    try {
      // Writes the whole object, including settings that have no field here, so those keep the
      // values they were read with. setItem throws when the storage is full or denied, hence the
      // catch.
      localStorage.setItem(storageKey, JSON.stringify(values))
      toast.success('Settings saved successfully')
    } catch {
      toast.error('This device keeps no settings', {
        description: 'Its storage is full or switched off.',
      })
    }
  }
  return (
    <>
      <SettingList title="A new form begins with">
        <Field
          label="Tell of answers by email"
          help="Addresses with commas between them."
          error={mistake}
        >
          <Input
            value={values.notificationRecipients}
            onValueChange={(text) => change({ notificationRecipients: text })}
            placeholder="you@example.com"
          />
        </Field>
        <Field layout="row" label="Keep answers">
          <Select
            value={values.dataRetention}
            options={retention}
            onValueChange={(days) => change({ dataRetention: days })}
            className="w-48"
          />
        </Field>
        <Field layout="row" label="Written in">
          <Select
            value={values.language}
            options={languages.map(({ code, name }) => ({ value: code, label: name }))}
            onValueChange={(language) => change({ language })}
            className="w-48"
          />
        </Field>
      </SettingList>
      <Button className="mt-4" onClick={save}>
        Save
      </Button>
      <SettingList title="Not in force">
        {notInForce.map(([label, says]) => (
          <div key={label} className="flex items-center gap-4">
            <div className="min-w-0 flex-1">
              <p className="font-medium text-muted-foreground">{label}</p>
              <p className="text-muted-foreground text-xs">{says}</p>
            </div>
            <Badge>Not in force</Badge>
          </div>
        ))}
      </SettingList>
    </>
  )
}
