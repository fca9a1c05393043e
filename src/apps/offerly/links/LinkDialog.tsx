/*
 * Asks for the title, page and last day of a shared link, then either adds a link and copies its
 * address or saves changes to an existing one. The presence of link decides between the two. The
 * fields are local state filled once when the dialog mounts, and nothing is stored before
 * submitting. The list of sections is read only to warn that visitors would find the chosen page
 * empty.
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
import { type Day, dayOf, localToday } from '#lib/day.ts'
import { isShown } from '../editor/sectionState.ts'
import { type PageKey, pageLabel, pageOptions } from '../parts/pages.ts'
import { linkAddress, links, type SharedLink } from '../records/links.ts'
import { sections } from '../records/sections.ts'
import { usePageSettings } from '../settings/usePageSettings.ts'

/**
 * With link given, page has no effect, because the target is taken from the link.
 */
interface LinkDialogProps {
  workspaceId: string
  /** What a new one shows. */
  page?: PageKey
  /** One that was handed out: its words and its end can still be put right. */
  link?: SharedLink
  onClose: () => void
}

export function LinkDialog({ workspaceId, page = 'proposal', link, onClose }: LinkDialogProps) {
  const { currentWorkspace } = useWorkspace()
  const [title, setTitle] = useState(link?.title ?? '')
  const [target, setTarget] = useState(link ? (link.target as PageKey) : page)
  // The stored end is a moment, while the picker works with days, so it is turned back into its
  // day. No end stays null.
  const [lastDay, setLastDay] = useState<Day | null>(
    link?.expires_at ? dayOf(new Date(link.expires_at)) : null,
  )
  const { query } = sections.useList(workspaceId)
  const { textOf } = usePageSettings()
  // Undefined while the sections are loading, so no warning flashes up. An empty list gives true,
  // and drafts, scheduled and expired sections don't count as something to read.
  const isBare = query.data?.every(
    (section) => section.page !== target || !isShown(section, Date.now()),
  )
  return (
    <FormDialog
      title={link ? 'Edit link' : 'New link'}
      submitLabel={link ? 'Save' : 'Create and copy'}
      size="sm"
      onClose={onClose}
      onSubmit={async () => {
        // A title of nothing but spaces is refused here, before anything is stored.
        if (!title.trim()) return { title: 'Say whom or what it is for.' }
        // The time has no zone, so it is read in the editor's own: 23:59:59 two hours ahead of UTC
        // is stored as 21:59:59Z. Without a last day the value is null.
        const values = {
          title: title.trim(),
          // Through the whole of its last day.
          expires_at: lastDay && new Date(`${lastDay}T23:59:59`).toISOString(),
        }
        // The target isn't sent, as the page field is hidden while editing. Nothing is copied
        // either.
        if (link) return void (await links.update({ id: link.id, ...values }))
        // Runs before the link is added, so if it throws, no link is made.
        if (!textOf('page.company')) await requireName(currentWorkspace)
        const added = await links.add({ workspace_id: workspaceId, target, ...values })
        // The address is built from the added record, so copying has to wait for it.
        await copyLink(linkAddress(added))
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
      {!link && (
        <Field label="Page">
          <Select value={target} onValueChange={setTarget} options={pageOptions} />
        </Field>
      )}
      <Field label="Works until" help="Leave it empty for a link that works until you end it.">
        <DatePicker min={localToday()} value={lastDay} onValueChange={setLastDay} />
      </Field>
      {isBare && (
        <Notice tone="warning">
          Nothing is published on “{pageLabel(target)}” at the moment, so visitors find an empty
          page.
        </Notice>
      )}
    </FormDialog>
  )
}
