/*
 * Shows the settings form of the current organization: name, description and icon, the workspace
 * theme for those whose role reaches admin, and deletion. The record comes from useOrganization,
 * and SettingsForm lays a draft over it through useEdits. Typing changes only the draft;
 * submitting trims it, writes what differs from the record and then settles the draft. Deleting
 * bypasses the draft and leaves for the overview once the deletion has resolved.
 */
import { Trash } from 'lucide-react'
import { useEdits } from '#core/frame/useEdits.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Section } from '#core/ui/Page.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { changesOf } from '#lib/changes.ts'
import {
  deleteOrganization,
  type Organization,
  updateOrganization,
  useOrganization,
} from '../records/organization.ts'
import { OrgTheme } from './OrgTheme.tsx'

/** The organisation's name and look, and its end. */
export default function OrgSettings() {
  const { organization } = useOrganization()
  // The key remounts the form when a different organization arrives, so component state built for
  // one id is not carried over to the next. Without an organization nothing is rendered, which
  // lets SettingsForm take the record as given.
  return organization ? <SettingsForm key={organization.id} organization={organization} /> : null
}

function SettingsForm({ organization }: { organization: Organization }) {
  const { open } = useFrame()
  const { workspaces } = useWorkspace()
  const { id, name, description, icon } = organization
  // The role is held by the workspace, not the organization. When no workspace in the list has
  // this id, reaches gets undefined as the role.
  const workspace = workspaces.find((each) => each.id === organization.workspace_id)
  const mayChangeLook = reaches(workspace?.role, 'admin')
  // Null columns become empty strings here because the inputs are controlled and need a string.
  // The submit handler turns blanks back into null, so the two conversions have to stay in step.
  const { values, changed, edit, settle } = useEdits('organization', {
    name,
    description: description ?? '',
    icon: icon ?? '',
  })
  // The order matters: nothing is deleted without a yes, and the view changes only after
  // deleteOrganization resolves. If it rejects, open is not reached and the settings stay on
  // screen.
  const remove = async () => {
    const agreed = await confirm({
      title: `Delete ${name}?`,
      description:
        'Its teams, goals, check-ins and announcements are deleted for good. The workspace and its people stay.',
      confirmLabel: 'Delete organization',
      destructive: true,
    })
    if (!agreed) return
    await deleteOrganization(id)
    open('overview')
  }
  return (
    <div className="flex max-w-2xl flex-col gap-8">
      <Section title="Organization">
        <Form
          aria-label="Organization"
          className="rounded-lg border bg-card p-4"
          onSubmit={async () => {
            // The key of the returned object matches the name of the Field the message belongs to.
            // Returning here also skips both the write and settle, so the draft stays as typed.
            if (!values.name.trim()) return { name: 'An organization needs a name.' }
            // Compare in stored form: a name typed as " Acme " becomes "Acme", and a description
            // of only spaces becomes null instead of an empty string.
            const row = {
              name: values.name.trim(),
              description: values.description.trim() || null,
              icon: values.icon.trim() || null,
            }
            const change = changesOf(organization, row)
            // A falsy change means there is nothing to write, so the update is skipped, but settle
            // runs in both cases. It has to come after the update, so that a failed write does not
            // settle the draft.
            if (change) await updateOrganization(id, change)
            await settle('organizations')
          }}
        >
          <Field label="Name" name="name">
            <Input name="name" value={values.name} onValueChange={(next) => edit({ name: next })} />
          </Field>
          <Field label="Description" name="description" optional>
            <Textarea
              name="description"
              value={values.description}
              onChange={(event) => edit({ description: event.target.value })}
            />
          </Field>
          <Field label="Icon" name="icon" optional>
            <Input
              name="icon"
              maxLength={4}
              className="w-20"
              value={values.icon}
              onValueChange={(next) => edit({ icon: next })}
            />
          </Field>
          <Button type="submit" className="self-start" disabled={changed.length === 0}>
            Save
          </Button>
        </Form>
      </Section>
      {mayChangeLook && <OrgTheme workspaceId={organization.workspace_id} />}
      <Section title="Delete">
        <Card className="flex flex-wrap items-center justify-between gap-4">
          <p className="min-w-60 flex-1 text-muted-foreground">
            Takes the organization with all its goals away. This can’t be undone.
          </p>
          <Button variant="destructive" onClick={remove}>
            <Trash aria-hidden /> Delete organization
          </Button>
        </Card>
      </Section>
    </div>
  )
}
