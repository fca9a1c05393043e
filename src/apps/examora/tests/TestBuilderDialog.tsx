import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useExamora } from '../parts/useExamora.ts'
import { type QuestionDraft, saveTest } from '../records/tests.ts'
import { useExamoraSettings } from '../settings/useExamoraSettings.ts'
import { newTest, storedTest } from './testDraft.ts'

interface TestBuilderDialogProps {
  /** Reads the questions with which it begins. */
  begin: () => Promise<QuestionDraft[]>
  onClose: () => void
}

/** A test from questions that are there: its name and its time are all that is missing. */
export function TestBuilderDialog({ begin, onClose }: TestBuilderDialogProps) {
  const { workspaceId } = useExamora()
  const { settings } = useExamoraSettings()
  const [title, setTitle] = useState('')
  const [minutes, setMinutes] = useState('30')
  return (
    <FormDialog
      title="Make a test"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        const test = { ...newTest(settings), title, duration_minutes: Number(minutes) }
        await saveTest(workspaceId, storedTest(undefined, test), await begin())
      }}
    >
      <Field label="Title">
        <Input required maxLength={300} value={title} onValueChange={setTitle} />
      </Field>
      <Field label="Duration (minutes)">
        <Input
          required
          type="number"
          min={1}
          max={1440}
          value={minutes}
          onValueChange={setMinutes}
        />
      </Field>
    </FormDialog>
  )
}
