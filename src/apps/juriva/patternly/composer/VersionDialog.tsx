/*
 * Asks for an optional note and has the database keep the template's text as a new version. Three
 * steps run in order on submit: store what is only typed, create the version, then record it in
 * the session log. Each waits for the one before, so a failure stops those that follow.
 */
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { recordSession } from '../records/sessions.ts'
import type { Template } from '../records/templates.ts'

interface VersionDialogProps {
  template: Template
  /** Stores first what is only typed yet. */
  save: (() => Promise<unknown>) | undefined
  onClose: () => void
}

/** Keeps the text as it stands now, to come back to and to compare with. */
export function VersionDialog({ template, save, onClose }: VersionDialogProps) {
  const [changelog, setChangelog] = useState('')
  return (
    <FormDialog
      title="Save version"
      description="The text is kept as it stands now, under the next number."
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // The database function gets the template's id and the note but no text, so anything
        // unsaved must be stored first or the version would lack it. Without a save function there
        // is nothing to store, and this step is skipped.
        await save?.()
        await write({
          run: () =>
            callDatabase('save_patternly_version', {
              p_template_id: template.id,
              p_changelog: changelog,
            }),
          changes: ['patternly_templates', 'patternly_template_versions', 'history'],
          // The number comes from the database function's result, and the session record below
          // uses it too. That record keeps a trimmed note, so one of mere spaces becomes null
          // there.
          success: (version) => `Version ${version} saved`,
        }).then((version) =>
          recordSession(template, {
            event_type: 'version_create',
            payload: { version, changelog: changelog.trim() || null },
          }),
        )
      }}
    >
      <Field label="What has changed" optional>
        <Textarea
          dir="auto"
          rows={4}
          maxLength={5000}
          value={changelog}
          onChange={({ target }) => setChangelog(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
