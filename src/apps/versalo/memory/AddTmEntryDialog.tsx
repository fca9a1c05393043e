/*
 * Asks for one pair of texts with their languages and adds it to the memory of the workspace. The
 * fields live in local state until submission, which checks them and then stores the trimmed
 * texts.
 */
import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { languageOptions } from '../parts/LanguageName.tsx'
import { memory } from '../records/memory.ts'
import { useUserSettings } from '../settings/userSettings.ts'

export function AddTmEntryDialog({
  workspaceId,
  onClose,
}: {
  workspaceId: string
  onClose: () => void
}) {
  const { settings } = useUserSettings()
  // The state stays undefined until somebody chooses, so the language follows the user's settings
  // up to then, even if they change while the dialog is open.
  const [source = settings.default_source_language, setSource] = useState<string>()
  const [target = settings.default_target_language, setTarget] = useState<string>()
  const [text, setText] = useState('')
  const [translation, setTranslation] = useState('')
  return (
    <FormDialog
      title="Add TM Entry"
      submitLabel="Add Entry"
      onClose={onClose}
      onSubmit={async () => {
        // The key of a returned message is the name of the field it concerns. Texts of nothing but
        // spaces count as missing, and the source is checked first, so one message is returned at
        // a time.
        if (!text.trim()) return { text: 'Both source and target text are required' }
        if (!translation.trim()) return { translation: 'Both source and target text are required' }
        // Awaited, so a failure to store rejects the submission. A score of 100 puts the entry
        // ahead of lower ones that match equally well, and gives it the star.
        await memory.add({
          workspace_id: workspaceId,
          source_language: source,
          target_language: target,
          source_text: text.trim(),
          target_text: translation.trim(),
          quality_score: 100,
        })
      }}
    >
      <Field label="Source Language">
        <Combobox options={languageOptions} value={source} onValueChange={setSource} />
      </Field>
      <Field label="Target Language">
        <Combobox options={languageOptions} value={target} onValueChange={setTarget} />
      </Field>
      <Field label="Source Text" name="text" className="col-span-2">
        <Textarea
          rows={3}
          dir="auto"
          maxLength={10_000}
          placeholder="Enter source text..."
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
      </Field>
      <Field label="Target Text (Translation)" name="translation" className="col-span-2">
        <Textarea
          rows={3}
          dir="auto"
          maxLength={20_000}
          placeholder="Enter translation..."
          value={translation}
          onChange={(event) => setTranslation(event.target.value)}
        />
      </Field>
    </FormDialog>
  )
}
