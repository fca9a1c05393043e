/*
 * Asks for a name, an icon and a kind, and stores a new template for the workspace. For a project,
 * the sections and tasks of the chosen one are loaded while the dialog is open and cut down to
 * names, titles, statuses and priorities on saving. For a task, the name alone becomes its title.
 * A project can be saved only once its query has data, as the template would otherwise be stored
 * without sections and tasks.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import type { WorkstepTask } from '#lib/tasks/task.ts'
import { projectOptions } from '../parts/projectOptions.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { projectIcons } from '../records/configs.ts'
import { templateRecords } from '../records/lists.ts'
import { useWorkstepTasks } from '../records/useWorkstepTasks.ts'

/** Keeps a project's sections and top-level tasks, or a task of a name, for the next time. */
export function SaveTemplateDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId, userId, projects } = useWorkstepApp()
  const [name, setName] = useState('')
  const [description, setDescription] = useState('')
  const [type, setType] = useState<'project' | 'task'>('project')
  const [icon, setIcon] = useState('📋')
  // Begins with the first project. Without any it is an empty string, which the select below gets
  // as null.
  const [projectId, setProjectId] = useState(projects[0]?.id ?? '')
  // Follows projectId, so another choice loads another project. It is called for a task template
  // too, since hooks may not depend on a condition; the result is then left aside.
  const { query, sections, tasks } = useWorkstepTasks(projectId, userId, false)

  const save = async () => {
    // Tasks point to their section by name, because an id would mean nothing in a new project. A
    // task with no section, or with one that is not in the list, gets an empty string.
    const sectionOf = (id: string | null) => sections.find((each) => each.id === id)?.name ?? ''
    // Of a repeating task, the rounds that are over would all begin anew.
    const repeated = new Set(
      tasks.filter(({ is_recurring }) => is_recurring).map(({ title }) => title),
    )
    // Rounds are recognised by their title. Of a repeating "Weekly report" with two completed
    // rounds and an open one, just the open one is kept. A completed task whose title does not
    // repeat is kept as well, and its completion is not stored.
    const isWanted = (task: WorkstepTask) => !task.is_completed || !repeated.has(task.title)
    // A task template starts without subtasks. In a project, flatMap leaves out the sections that
    // have no status, so statuses names only those that do.
    const template_data =
      type === 'task'
        ? { title: name.trim(), priority: 'medium', subtasks: [] }
        : {
            sections: sections.map((section) => section.name),
            statuses: Object.fromEntries(
              sections.flatMap((section) =>
                section.status ? [[section.name, section.status]] : [],
              ),
            ),
            tasks: tasks.filter(isWanted).map(({ title, section_id, priority }) => ({
              title,
              section: sectionOf(section_id),
              priority,
            })),
          }
    // canSubmit has already refused a name of nothing but spaces, so the trimmed name is not empty
    // here.
    await templateRecords.add({
      workspace_id: workspaceId,
      name: name.trim(),
      template_type: type,
      description: description.trim() || null,
      template_data,
      icon,
    })
    // Comes after the await, so a failed save throws before success is announced.
    toast.success(`Template "${name.trim()}" saved`)
  }
  return (
    <FormDialog
      title="Save a template"
      submitLabel="Save"
      canSubmit={name.trim() !== '' && (type === 'task' || query.data !== undefined)}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="What" className="col-span-2">
        <SegmentedControl
          label="What"
          value={type}
          onValueChange={setType}
          options={[
            { value: 'project', label: 'A project' },
            { value: 'task', label: 'A task' },
          ]}
        />
      </Field>
      <Field label="Name">
        <Input value={name} maxLength={300} onChange={(event) => setName(event.target.value)} />
      </Field>
      <Field label="Icon">
        <Select
          value={icon}
          onValueChange={setIcon}
          options={projectIcons.map((each) => ({ value: each, label: each }))}
        />
      </Field>
      {type === 'project' && (
        <Field
          label="From the project"
          help="Its sections and tasks, without people and days."
          className="col-span-2"
        >
          <Select
            value={projectId || null}
            onValueChange={setProjectId}
            options={projectOptions(projects)}
          />
        </Field>
      )}
      <Field label="Description" optional className="col-span-2">
        <Textarea
          value={description}
          rows={2}
          onChange={(event) => setDescription(event.target.value)}
        />
      </Field>
    </FormDialog>
  )
}
