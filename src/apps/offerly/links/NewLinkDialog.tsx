/*
 * Asks for title, page and an optional last day, adds a shared link and puts its address on the
 * clipboard. Input stays in local state until submitting, where the title is checked first, then
 * the company name, and only then is the link added and copied. The sections are loaded just for
 * the warning about a page with nothing published.
 */
import { useState } from 'react'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { requireName } from '#core/workspaces/nameWorkspace.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { type PageKey, pageLabel, pageOptions } from '../parts/pages.ts'
import { linkAddress, links } from '../records/links.ts'
import { sections } from '../records/sections.ts'
import { usePageSettings } from '../settings/usePageSettings.ts'

/**
 * The page is only the preselected one and falls back to the proposal; the field in the dialog can
 * change it.
 */
interface NewLinkDialogProps {
  workspaceId: string
  page?: PageKey
  onClose: () => void
}

export function NewLinkDialog({ workspaceId, page = 'proposal', onClose }: NewLinkDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const [title, setTitle] = useState('')
  const [target, setTarget] = useState(page)
  const [lastDay, setLastDay] = useState<Day | null>(null)
  const { query } = sections.useList(workspaceId)
  const { textOf } = usePageSettings()
  // Stays undefined until the sections have loaded, which keeps the warning away. A workspace
  // without sections gives true, since every holds for an empty list.
  const isBare = query.data?.every(
    (section) => section.page !== target || section.status !== 'published',
  )
  return (
    <FormDialog
      title="New link"
      submitLabel="Create and copy"
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // Returning this object ends the submit before anything is stored.
        if (!title.trim()) return { title: 'Say whom or what it is for.' }
        // Only asked for when the page settings hold no company text. It is awaited, so a
        // rejection leaves no link behind.
        if (!textOf('page.company')) await requireName(currentWorkspace)
        // The last day has no zone in its text and so ends at midnight where the editor is, then
        // is stored in UTC. Null means that the link has no end.
        const link = await links.add({
          workspace_id: workspaceId,
          target,
          title: title.trim(),
          // Through the whole of its last day.
          expires_at: lastDay && new Date(`${lastDay}T23:59:59`).toISOString(),
        })
        // Needs the record that add returned, because the address is made from it.
        await copyLink(linkAddress(link))
      }}
    >
      <Field label="Title" name="title" help="Visitors see it above the page.">
        <Input
          dir="auto"
          maxLength={300}
          placeholder="Our offer for Fjord AS"
          value={title}
          onValueChange={setTitle}
        />
      </Field>
      <Field label="Page">
        <Select value={target} onValueChange={setTarget} options={pageOptions} />
      </Field>
      <Field label="Works until" help="Leave it empty for a link that works until you end it.">
        <DatePicker min={localToday()} value={lastDay} onValueChange={setLastDay} />
      </Field>
      {isBare && (
        <Notice tone="warning">
          Nothing is published on “{pageLabel(target)}” yet, so visitors find an empty page.
        </Notice>
      )}
    </FormDialog>
  )
}
