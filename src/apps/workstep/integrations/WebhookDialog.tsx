/*
 * Asks for a new webhook and creates it. The direction decides which fields are shown and which
 * are stored: an outgoing one needs an address and events, an incoming one just a name and perhaps
 * a project. The fields live in state here, and save checks them, then hands one record to
 * webhookRecords. FormDialog calls save and is given what it returns.
 */
import { useState } from 'react'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { projectOptions } from '../parts/projectOptions.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { HowToCall } from './HowToCall.tsx'
import { webhookEventOptions, webhookRecords } from './webhooks.ts'

/**
 * Stands for "no project" in the select, whose values are strings; save turns it into null. It
 * must differ from the ids of projects.
 */
const everything = 'all'

export function WebhookDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId, projects } = useWorkstepApp()
  const [direction, setDirection] = useState<'incoming' | 'outgoing'>('incoming')
  const [name, setName] = useState('')
  // What no choice means depends on the direction: all projects for an outgoing webhook, the last
  // changed one for an incoming one.
  const [projectId, setProjectId] = useState(everything)
  const [url, setUrl] = useState('')
  const [secret, setSecret] = useState('')
  // Ticked from the start, so an outgoing webhook can be made without touching the events.
  const [events, setEvents] = useState<readonly string[]>(['task.created', 'task.completed'])
  const isOutgoing = direction === 'outgoing'
  // A failed check returns its message under the name of the field it belongs to, and nothing is
  // added. The keys url and events therefore have to match the names given to the fields below.
  const save = async () => {
    // URL.parse gives null for text it can't read, where the constructor would throw; the protocol
    // then falls back to '' and fails the test. "ftp:" fails as well, while "http:" and "https:"
    // pass.
    if (isOutgoing && !/^https?:$/.test(URL.parse(url.trim())?.protocol ?? '')) {
      return { url: 'Enter a whole address, as in https://example.com/hook.' }
    }
    if (isOutgoing && events.length === 0) return { events: 'Choose what it hears of.' }
    // Switching the direction doesn't empty the hidden fields, so an address typed before a switch
    // to incoming is still in state. Each outgoing value is therefore dropped here by direction. A
    // secret of nothing but spaces trims to '' and is stored as null.
    await webhookRecords.add({
      workspace_id: workspaceId,
      project_id: projectId === everything ? null : projectId,
      name: name.trim(),
      direction,
      url: isOutgoing ? url.trim() : null,
      secret: isOutgoing ? secret.trim() || null : null,
      events: isOutgoing ? [...events] : [],
    })
  }
  // A name of spaces alone keeps "Create" disabled, so save can trim the name without checking it
  // again.
  return (
    <FormDialog
      title="New webhook"
      submitLabel="Create"
      canSubmit={name.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Direction" className="col-span-2">
        <SegmentedControl
          label="Direction"
          value={direction}
          onValueChange={setDirection}
          options={[
            { value: 'incoming', label: 'Others add tasks here' },
            { value: 'outgoing', label: 'Others hear of tasks' },
          ]}
        />
      </Field>
      <Field label="Name">
        <Input value={name} maxLength={300} onChange={(event) => setName(event.target.value)} />
      </Field>
      <Field label="Project">
        <Select
          value={projectId}
          onValueChange={setProjectId}
          options={[
            {
              value: everything,
              label: isOutgoing ? 'All projects' : 'The one that was changed last',
            },
            ...projectOptions(projects),
          ]}
        />
      </Field>
      {!isOutgoing && <HowToCall className="col-span-2" />}
      {isOutgoing && (
        <>
          <Field label="Address" name="url" className="col-span-2">
            <Input
              name="url"
              type="url"
              value={url}
              placeholder="https://example.com/hook"
              onChange={(event) => setUrl(event.target.value)}
            />
          </Field>
          <Field
            label="Secret"
            optional
            help="Messages are signed with it. It can’t be read again."
            className="col-span-2"
          >
            <Input
              type="password"
              autoComplete="new-password"
              value={secret}
              maxLength={200}
              onChange={(event) => setSecret(event.target.value)}
            />
          </Field>
          <Field label="Events" name="events" className="col-span-2">
            <div className="grid grid-cols-2 gap-1.5">
              <CheckboxList
                options={webhookEventOptions}
                value={events}
                onValueChange={setEvents}
              />
            </div>
          </Field>
        </>
      )}
    </FormDialog>
  )
}
