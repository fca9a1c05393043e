/*
 * Creates a workflow or edits a stored one in a single dialog. All fields are drafts in local
 * state, filled once from the stored row or from the defaults of the chosen kind. The type picks
 * the editor for the configuration, and that editor hands back a whole new configuration on each
 * change. Saving checks the name and the address first, then updates or adds.
 */
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import type { Json } from '#lib/database.generated.ts'
import { isObject, readText } from '#lib/read.ts'
import { useDaymark } from '../parts/useDaymark.ts'
import { eventTypes } from '../records/eventTypes.ts'
import { workflowEditors } from './WorkflowEditors.tsx'
import {
  type BookingWorkflow,
  defaultWorkflowConfig,
  type WorkflowKind,
  workflows,
} from './workflowTypes.ts'

/**
 * A stored row to edit, a kind already chosen for a new one, or "new" to start with the first kind
 * left.
 */
export type EditedWorkflow = BookingWorkflow | { kind: WorkflowKind } | 'new'

interface WorkflowDialogProps {
  edited: EditedWorkflow
  /** What can still be added. */
  kinds: readonly WorkflowKind[]
  onClose: () => void
}

/** An address that a browser or a server could open. */
const isAddress = (text: string) => /^https?:$/.test(URL.parse(text)?.protocol ?? '')

export function WorkflowDialog({ edited, kinds, onClose }: WorkflowDialogProps) {
  const { workspaceId } = useDaymark()
  const { rows: types } = eventTypes.useList(workspaceId)
  // Only a stored row has an id. This decides between editing and creating everywhere below.
  const stored = edited !== 'new' && 'id' in edited ? edited : undefined
  // Undefined when no kinds are left; type and name then start empty.
  const begun = edited !== 'new' && 'kind' in edited ? edited.kind : kinds[0]
  const [type, setType] = useState(stored?.workflow_type ?? begun?.type ?? '')
  const [name, setName] = useState(stored?.name ?? begun?.label ?? '')
  const [meetingTypeId, setMeetingTypeId] = useState(stored?.meeting_type_id ?? '')
  // Runs on the first render only. A stored configuration that isn't an object gives way to the
  // defaults of its type.
  const [config, setConfig] = useState(() =>
    isObject(stored?.config) ? stored.config : (defaultWorkflowConfig(type) ?? {}),
  )
  // Undefined for a type without an editor; name and event type can be edited all the same.
  const Editor = workflowEditors[type]
  const choose = (next: string) => {
    const kind = kinds.find((each) => each.type === next)
    // The name follows the kind only while it is still the label of the old one. A name that
    // somebody typed stays.
    if (name === kinds.find((each) => each.type === type)?.label) setName(kind?.label ?? name)
    setType(next)
    // Replaces the whole configuration, so no fields of the former kind are stored with the new
    // one.
    setConfig(defaultWorkflowConfig(next) ?? {})
  }
  const save = async () => {
    // A mistake is returned under the `name` of the `Field` it belongs to, and nothing is written.
    if (!name.trim()) return { name: 'Give it a name.' }
    const field = type === 'confirmation_redirect' ? 'redirect_url' : 'url'
    // Kinds without an address, such as "buffer_time", lack the field and skip this. A text
    // without a scheme can't be parsed and is refused, as is any scheme but http and https.
    if (field in config && !isAddress(readText(config[field], ''))) {
      return { [field]: 'Write the whole address, with https://.' }
    }
    // The select works with strings, so "All event types" is an empty one there and null in the
    // row.
    const values = {
      name: name.trim(),
      config: config as Json,
      meeting_type_id: meetingTypeId || null,
    }
    // The type is written only when adding. That is why the choice of kind is hidden for a stored
    // workflow.
    if (stored) await workflows.update({ id: stored.id, ...values })
    else await workflows.add({ ...values, workflow_type: type })
  }
  return (
    <FormDialog
      title={stored ? 'Edit workflow' : 'New workflow'}
      submitLabel={stored ? 'Save' : 'Create'}
      onClose={onClose}
      onSubmit={save}
      className="flex flex-col items-stretch"
    >
      {!stored && (
        <Field label="What it does">
          <Select
            value={type}
            onValueChange={choose}
            options={kinds.map((kind) => ({
              value: kind.type,
              label: kind.label,
              detail: kind.description,
            }))}
          />
        </Field>
      )}
      <Field label="Name" name="name">
        <Input dir="auto" maxLength={200} value={name} onValueChange={setName} />
      </Field>
      <Field label="For">
        <Select
          value={meetingTypeId}
          onValueChange={setMeetingTypeId}
          options={[
            { value: '', label: 'All event types' },
            ...types.map(({ id, title }) => ({ value: id, label: title })),
          ]}
        />
      </Field>
      {Editor && <Editor config={config} onChange={setConfig} />}
    </FormDialog>
  )
}
