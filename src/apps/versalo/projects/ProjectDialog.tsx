/*
 * Shows one form that either edits a given project or gathers the values for a new one. The
 * starting values come from the project at hand or else from the user's default languages, and
 * each field writes its change into the same shared values object. Nothing is stored until submit,
 * which first checks the name and the target languages and then writes one cleaned row. A template
 * only fills fields of that object, so it can still be changed before saving.
 */
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useFormValues } from '#core/ui/useFormValues.ts'
import type { Day } from '#lib/day.ts'
import { LanguageChoice } from '../parts/LanguageChoice.tsx'
import { languageOptions } from '../parts/LanguageName.tsx'
import { type Project, projects, projectTemplates, statusOptions } from '../records/projects.ts'
import { useUserSettings } from '../settings/userSettings.ts'

interface ProjectDialogProps {
  workspaceId: string
  /**
   * Decides the mode of the whole dialog: with a project the labels speak of editing, the status
   * field appears and the template picker's list isn't asked for.
   */
  project?: Project
  onClose: () => void
  onAdded?: (id: string) => void
}

export function ProjectDialog({ workspaceId, project, onClose, onAdded }: ProjectDialogProps) {
  const { settings } = useUserSettings()
  // An edit passes undefined in place of the workspace id, since a template would overwrite what
  // the project already holds. The picker below is drawn only if there are rows.
  const { rows: templates } = projectTemplates.useList(project ? undefined : workspaceId)
  // Because `??` gives way only to null and undefined, an existing project with an empty list of
  // target languages opens with that empty list and not with the user's default.
  const [values, set] = useFormValues({
    name: project?.name ?? '',
    description: project?.description ?? '',
    source_language: project?.source_language ?? settings.default_source_language,
    target_languages: project?.target_languages ?? [settings.default_target_language],
    deadline: project?.deadline ?? null,
    status: project?.status ?? 'draft',
  })
  const { name, description, source_language: source, target_languages: targets } = values
  return (
    <FormDialog
      title={project ? 'Edit project' : 'New project'}
      submitLabel={project ? 'Save' : 'Create project'}
      onClose={onClose}
      onSubmit={async () => {
        // Each check returns before anything is written. The keys of the returned objects, `name`
        // and `targets`, match the `name` props of the two fields below, so a renamed field needs
        // its key changed here too.
        if (!name.trim()) return { name: 'Give it a name.' }
        if (targets.length === 0) return { targets: 'Choose at least one language.' }
        // The spread has to come first, so that the cleaned values after it win: a name typed as "
        // Site " is stored as "Site", and a description of spaces only becomes null.
        const row = {
          ...values,
          workspace_id: workspaceId,
          name: name.trim(),
          description: description.trim() || null,
        }
        if (project) await projects.save(project, row)
        else onAdded?.((await projects.add(row)).id)
      }}
    >
      {templates.length > 0 && (
        <Field label="Begin from a template" optional className="col-span-2">
          <Select
            value={null}
            placeholder="Choose a template"
            options={templates.map(({ id, name: label }) => ({ value: id, label }))}
            onValueChange={(id) => {
              const template = templates.find((each) => each.id === id)!
              // A name that was already typed is kept, while description and languages are
              // replaced by the template's. Deadline and status aren't part of a template and stay
              // as they are.
              set({
                name: name || template.name,
                description: template.description ?? '',
                source_language: template.source_language,
                target_languages: template.target_languages,
              })
            }}
          />
        </Field>
      )}
      <Field label="Name" name="name" className="col-span-2">
        <Input
          dir="auto"
          maxLength={300}
          value={name}
          onValueChange={(name) => set({ name })}
          placeholder="Website, autumn release"
        />
      </Field>
      <Field label="Translate from" className="col-span-2">
        <Combobox
          options={languageOptions}
          value={source}
          onValueChange={(source_language) => set({ source_language })}
        />
      </Field>
      <Field label="Translate into" name="targets" className="col-span-2">
        <LanguageChoice
          value={targets}
          onValueChange={(languages) => set({ target_languages: [...languages] })}
          without={source}
        />
      </Field>
      <Field label="Deadline" optional>
        <DatePicker
          value={values.deadline as Day | null}
          onValueChange={(deadline) => set({ deadline })}
        />
      </Field>
      {project && (
        <Field label="Status">
          <Select
            value={values.status}
            onValueChange={(status) => set({ status })}
            options={statusOptions}
          />
        </Field>
      )}
      <Field label="Description" optional className="col-span-2">
        <Textarea
          dir="auto"
          maxLength={5000}
          rows={3}
          value={description}
          onChange={({ target }) => set({ description: target.value })}
        />
      </Field>
    </FormDialog>
  )
}
