import { useState } from 'react'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Day } from '#lib/day.ts'
import { LanguageChoice } from '../parts/LanguageChoice.tsx'
import { languageOptions } from '../parts/LanguageName.tsx'
import { type Project, projects, projectTemplates, statusOptions } from '../records/projects.ts'
import { useUserSettings } from '../settings/userSettings.ts'

interface ProjectDialogProps {
  workspaceId: string
  project?: Project
  onClose: () => void
  onAdded?: (id: string) => void
}

export function ProjectDialog({ workspaceId, project, onClose, onAdded }: ProjectDialogProps) {
  const { settings } = useUserSettings()
  const { rows: templates } = projectTemplates.useList(project ? undefined : workspaceId)
  const [name, setName] = useState(project?.name ?? '')
  const [description, setDescription] = useState(project?.description ?? '')
  const [source = settings.default_source_language, setSource] = useState(project?.source_language)
  const [targets = [settings.default_target_language], setTargets] = useState<
    readonly string[] | undefined
  >(project?.target_languages)
  const [deadline, setDeadline] = useState((project?.deadline ?? null) as Day | null)
  const [status, setStatus] = useState(project?.status ?? 'draft')
  return (
    <FormDialog
      title={project ? 'Edit project' : 'New project'}
      submitLabel={project ? 'Save' : 'Create project'}
      onClose={onClose}
      onSubmit={async () => {
        if (!name.trim()) return { name: 'Give it a name.' }
        if (targets.length === 0) return { targets: 'Choose at least one language.' }
        const values = {
          name: name.trim(),
          description: description.trim() || null,
          source_language: source,
          target_languages: [...targets],
          deadline,
          status,
        }
        if (project) await projects.update({ id: project.id, ...values })
        else onAdded?.((await projects.add({ workspace_id: workspaceId, ...values })).id)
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
              if (!name) setName(template.name)
              setDescription(template.description ?? '')
              setSource(template.source_language)
              setTargets(template.target_languages)
            }}
          />
        </Field>
      )}
      <Field label="Name" name="name" className="col-span-2">
        <Input
          dir="auto"
          maxLength={300}
          value={name}
          onValueChange={setName}
          placeholder="Website, autumn release"
        />
      </Field>
      <Field label="Translate from" className="col-span-2">
        <Combobox options={languageOptions} value={source} onValueChange={setSource} />
      </Field>
      <Field label="Translate into" name="targets" className="col-span-2">
        <LanguageChoice value={targets} onValueChange={setTargets} without={source} />
      </Field>
      <Field label="Deadline" optional>
        <DatePicker value={deadline} onValueChange={setDeadline} />
      </Field>
      {project && (
        <Field label="Status">
          <Select value={status} onValueChange={setStatus} options={statusOptions} />
        </Field>
      )}
      <Field label="Description" optional className="col-span-2">
        <Textarea
          dir="auto"
          maxLength={5000}
          rows={3}
          value={description}
          onChange={({ target }) => setDescription(target.value)}
        />
      </Field>
    </FormDialog>
  )
}
