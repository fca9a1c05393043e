/*
 * Edits a form's settings and saves them through the update callback as they are changed, without
 * a save button. What is shown is read from the form on each render. Changes to settings go
 * through write, which sends the whole settings object, while description and language are fields
 * of the form itself and go straight to update. Text fields work on drafts, the answer limit waits
 * until its field is left, and a retention period needs a confirmation first. Without update the
 * fieldset is disabled.
 */
import { useState } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { type FormSettings, readSettings } from '#lib/forms/form.ts'
import { languages } from '#lib/forms/languages.ts'
import type { FormTabProps } from '../form/allTabs.ts'
import { recipientsMistake } from './recipients.ts'
import { retention } from './retention.ts'

/** When a form takes answers, who hears of them, and how long they are kept. */
export default function SettingsTab({ form, update }: FormTabProps) {
  const settings = readSettings(form.settings)
  // Lays the changed values over the current settings, so callers pass only what changes. A value
  // of undefined removes its key: with closesOn and showProgress set, writing closesOn as
  // undefined sends showProgress alone.
  const write = (values: Partial<FormSettings>) => {
    const next = Object.entries({ ...settings, ...values }).filter(
      ([, value]) => value !== undefined,
    )
    update?.({ settings: Object.fromEntries(next) as never })
  }
  const recipients = useDraft(settings.submissionAlertRecipients ?? '', (text) =>
    write({ submissionAlertRecipients: text }),
  )
  // An emptied description is stored as null, not as an empty string.
  const description = useDraft(form.description ?? '', (text) =>
    update?.({ description: text || null }),
  )
  // Blank input becomes undefined, which makes write drop the address from the settings.
  const redirect = useDraft(settings.redirectUrl ?? '', (text) =>
    write({ redirectUrl: text.trim() || undefined }),
  )
  // Kept as text, so that the field can be empty or half typed. It is filled from the settings
  // only when the tab is first drawn; later changes to them from elsewhere do not reach it.
  const [most, setMost] = useState(settings.mostResponses ? String(settings.mostResponses) : '')
  const keepFor = async (retentionDays: number | undefined) => {
    // Keeping answers without a limit deletes nothing, so undefined passes without a question. A
    // number of days waits for the answer.
    const isSure =
      !retentionDays ||
      (await confirm({
        title: `Delete answers after ${retentionDays} days?`,
        description: 'Those that are older now are deleted within the hour, with their files.',
        confirmLabel: 'Delete them',
        destructive: true,
      }))
    // After a refusal nothing is written, and the select goes on showing the old period because
    // its value comes from the settings.
    if (isSure) write({ retentionDays })
  }
  // These defaults only serve the display: a form without a stored choice shows both switches on.
  // They are not part of settings, so write does not store them along with other changes.
  const { showQuestionNumbers = true, showProgress = true, redirectUrl } = settings
  return (
    <fieldset disabled={!update} className="mx-auto flex max-w-2xl flex-col gap-8">
      <SettingList title="The form">
        <Field label="Description" help="Stands in your list of forms, and goes along to visitors.">
          <Textarea {...description} />
        </Field>
        <Field
          layout="row"
          label="Written in"
          help="The language of your own texts. Further ones are added under Languages."
        >
          <Select
            value={form.language}
            options={languages.map(({ code, name }) => ({ value: code, label: name }))}
            onValueChange={(language) => update?.({ language })}
            className="w-48"
          />
        </Field>
        <Switch
          label="Number the questions"
          checked={showQuestionNumbers}
          onCheckedChange={(checked) => write({ showQuestionNumbers: checked })}
        />
        <Switch
          label="Show how far people have come"
          checked={showProgress}
          onCheckedChange={(checked) => write({ showProgress: checked })}
        />
        <Field
          label="Where people go on afterwards"
          optional
          help="The last screen offers this address."
          error={
            redirectUrl && !/^https:\/\//.test(redirectUrl) ? 'It begins with https://' : undefined
          }
        >
          <Input {...redirect} placeholder="https://" />
        </Field>
      </SettingList>
      <SettingList title="Answers">
        <Field
          label="Tell by email"
          help="Addresses with commas between them. Several answers come in one letter."
          error={recipientsMistake(recipients.value)}
        >
          <Input {...recipients} placeholder="you@example.com, colleague@example.com" />
        </Field>
        <Field layout="row" label="Last day" help="Without one, until you close the form.">
          <DatePicker
            value={settings.closesOn ?? null}
            onDone={(day) => write({ closesOn: day ?? undefined })}
            className="w-48"
          />
        </Field>
        <Field layout="row" label="Most answers" help="Then the form closes by itself.">
          <NumericInput
            value={most}
            onChange={setMost}
            // On its way to 100 it says 1, which would close the form.
            onLeave={() => {
              // An empty field, 0 and text that is no number all become undefined, which means no
              // limit.
              const next = Number(most) || undefined
              // Clears what was typed, such as a 0, so the field does not show a limit that is not
              // stored.
              if (!next) setMost('')
              write({ mostResponses: next })
            }}
            className="w-48"
          />
        </Field>
        <Field layout="row" label="Keep answers" help="Older ones are deleted with their files.">
          <Select
            value={settings.retentionDays ? String(settings.retentionDays) : ''}
            options={retention}
            onValueChange={(days) => void keepFor(Number(days) || undefined)}
            className="w-48"
          />
        </Field>
      </SettingList>
    </fieldset>
  )
}
