import { useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type Day, dayOf } from '#lib/day.ts'
import { priorities } from './announcementLooks.ts'

export interface AnnouncementValues {
  title: string
  content: string
  priority: string
  pinned: boolean
  expires_at: string | null
  organization_id?: string
}

interface AnnouncementFormProps {
  title: string
  /** The announcement that is edited. */
  opened?: AnnouncementValues & { published_at: string | null }
  /** To choose from, where it could go to several. */
  organizations?: readonly { id: string; name: string }[]
  onSave: (values: AnnouncementValues, isPublished: boolean) => Promise<unknown>
  onClose: () => void
}

/** A notice to the members of an organisation: published at once, or kept as a draft. */
export function AnnouncementForm({
  title: heading,
  opened,
  organizations = [],
  onSave,
  onClose,
}: AnnouncementFormProps) {
  const [title, setTitle] = useState(opened?.title ?? '')
  const [content, setContent] = useState(opened?.content ?? '')
  const [priority, setPriority] = useState(opened?.priority ?? 'normal')
  const [pinned, setPinned] = useState(opened?.pinned ?? false)
  const [expiry, setExpiry] = useState<Day | null>(
    opened?.expires_at ? dayOf(new Date(opened.expires_at)) : null,
  )
  // They may arrive while somebody is writing.
  const [organization = organizations[0]?.id, setOrganization] = useState<string>()
  const isDraft = useRef(false)
  const isComplete = title.trim() !== '' && content.trim() !== ''

  return (
    <FormDialog
      title={heading}
      submitLabel={opened?.published_at ? 'Save' : 'Publish'}
      canSubmit={isComplete}
      aside={
        !opened?.published_at && (
          <Button
            type="submit"
            variant="outline"
            disabled={!isComplete}
            onClick={() => {
              isDraft.current = true
            }}
          >
            Save as draft
          </Button>
        )
      }
      onSubmit={async () => {
        const isPublished = !isDraft.current
        isDraft.current = false
        await onSave(
          {
            title: title.trim(),
            content: content.trim(),
            priority,
            pinned,
            // To the end of that day, where the writer is.
            expires_at: expiry && new Date(`${expiry}T23:59:59`).toISOString(),
            ...(organization && { organization_id: organization }),
          },
          isPublished,
        )
      }}
      onClose={onClose}
    >
      <Field label="Title" name="title" className="col-span-2">
        <Input name="title" value={title} onValueChange={setTitle} />
      </Field>
      <Field label="Content" name="content" className="col-span-2">
        <Textarea
          name="content"
          value={content}
          onChange={(event) => setContent(event.target.value)}
        />
      </Field>
      {organizations.length > 1 && (
        <Field label="Organization" className="col-span-2">
          <Select
            value={organization}
            onValueChange={setOrganization}
            options={organizations.map(({ id, name }) => ({ value: id, label: name }))}
          />
        </Field>
      )}
      <Field label="Priority">
        <Select
          value={priority}
          onValueChange={setPriority}
          options={Object.entries(priorities).map(([value, { label }]) => ({ value, label }))}
        />
      </Field>
      <Field label="Expires" optional>
        <DatePicker value={expiry} onValueChange={setExpiry} />
      </Field>
      <Checkbox checked={pinned} onCheckedChange={setPinned} label="Pin to the top" />
    </FormDialog>
  )
}
