/*
 * Shows a workspace's public links as a table with commands for each row, and lays two dialogs
 * over it. The list holds two pieces of state: which link is being made or edited, and the id of
 * the link whose submissions are on view. Saving goes through the edit dialog, whose onMade sets
 * that second id, so the view of a link can follow its making. Ending and deleting act on the
 * stored records directly, and the view reads submissions with a query of its own.
 */
import { useQuery } from '@tanstack/react-query'
import {
  Copy,
  Download,
  ExternalLink,
  Link2,
  Link2Off,
  List,
  Pencil,
  Plus,
  Trash2,
} from 'lucide-react'
import { useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { downloadDocuments } from '../documents/downloadDocuments.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import {
  linkAddress,
  publicLinks,
  submissions,
  type TemplatePublicLink,
  worksStill,
} from '../records/links.ts'
import { templates } from '../records/templates.ts'
import { PublicLinkDialog } from './PublicLinkDialog.tsx'

/** Links by which people without an account fill in a template. */
export function PublicLinks() {
  // The workspace may not be known yet, which is why the edit dialog below is rendered only once
  // workspaceId is set.
  const { workspaceId, canEdit } = usePatternly()
  const { date } = useNotation()
  // The table takes the query itself, so it can show loading and failure; rows serves to look up a
  // single link.
  const { query, rows } = publicLinks.useList(workspaceId)
  const { rows: own } = templates.useList(workspaceId)
  // Undefined keeps the dialog shut, 'new' opens it empty, and a link opens it filled in with that
  // link.
  const [edited, setEdited] = useState<TemplatePublicLink | 'new'>()
  // Only the id is kept, not the link. A copy in state would go stale once the link is ended or
  // edited while its view is open.
  const [shownId, setShownId] = useState<string>()
  // Looked up anew at each render, so the view gets the current row. If the row is gone, for
  // instance after a deletion, this is undefined and the view disappears without anyone resetting
  // the id.
  const shown = rows.find(({ id }) => id === shownId)
  // The link's own title wins, then that of its template, then “Untitled”. Because of ||, an empty
  // title falls through just as a missing one does. The last case also covers a template that
  // isn't among the loaded rows.
  const titleOf = (link: TemplatePublicLink) =>
    link.title || own.find(({ id }) => id === link.template_id)?.title || 'Untitled'
  // Used twice, by the toolbar button and by the empty table, so both open the same dialog under
  // the same condition.
  const add: Command = {
    id: 'template.link.add',
    label: 'New link',
    icon: Plus,
    available: canEdit,
    run: () => setEdited('new'),
  }
  const columns: Column<TemplatePublicLink>[] = [
    { id: 'title', header: 'For', cell: titleOf },
    {
      id: 'uses',
      header: 'Uses',
      align: 'right',
      width: 90,
      // Three uses with a limit of ten read “3 of 10”. A limit of null or 0 counts as none, and
      // the bare 3 is shown.
      cell: ({ use_count, max_uses }) => (max_uses ? `${use_count} of ${max_uses}` : use_count),
    },
    {
      id: 'password',
      header: 'Password',
      width: 90,
      spare: 1,
      // Gives false for a link without a password, which React renders as nothing, so the cell
      // stays blank.
      cell: ({ require_password }) => require_password && 'Yes',
    },
    {
      id: 'until',
      header: 'Works until',
      width: 140,
      // worksStill is asked first, so an end date is shown only for a link that can still be used.
      // A working link without expires_at reads “No end”; one that doesn't work reads “Ended”,
      // whatever the cause.
      cell: (link) =>
        worksStill(link) ? (
          <StatusBadge tone="success">
            {link.expires_at ? date(link.expires_at) : 'No end'}
          </StatusBadge>
        ) : (
          <StatusBadge>Ended</StatusBadge>
        ),
    },
  ]
  // Made for each row, with the link's id in each command id so that the ids of two rows differ.
  // Copying and opening depend on worksStill, while changes depend on canEdit.
  const commandsOf = (link: TemplatePublicLink): Command[] => [
    {
      id: `template.link.copy.${link.id}`,
      label: 'Copy link',
      icon: Copy,
      available: worksStill(link),
      // The address is worked out from the link when the command runs; linkAddress serves the
      // view's input in the same way, so both give one address.
      run: () => copyLink(linkAddress(link)),
    },
    {
      id: `template.link.open.${link.id}`,
      label: 'Open as a visitor',
      icon: ExternalLink,
      available: worksStill(link),
      // With noopener the new page gets no window.opener, and so no handle on this one. The call's
      // result is of no use here and is dropped with void.
      run: () => void window.open(linkAddress(link), '_blank', 'noopener'),
    },
    {
      id: `template.link.uses.${link.id}`,
      label: 'Who filled it in',
      icon: List,
      // Has no condition of its own, so submissions can still be read after a link has ended, and
      // by people who can't edit.
      run: () => setShownId(link.id),
    },
    {
      id: `template.link.edit.${link.id}`,
      label: 'Edit',
      icon: Pencil,
      available: canEdit && link.is_active,
      // Hands over the whole row, unlike the view, so the dialog starts from the link as it was
      // when the command was chosen.
      run: () => setEdited(link),
    },
    {
      id: `template.link.end.${link.id}`,
      label: 'End link',
      icon: Link2Off,
      available: canEdit && link.is_active,
      // Only clears the flag, and the row stays in the table with its submissions. Afterwards Edit
      // and End link are both unavailable, since each asks for is_active, and no command here sets
      // the flag again.
      run: () => publicLinks.update({ id: link.id, is_active: false }),
    },
    {
      id: `template.link.delete.${link.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      available: canEdit,
      // Offered for active and ended links alike. Nothing is removed until the question is
      // answered, and a refusal leaves the link as it was.
      run: async () => {
        const isSure = await confirm({
          title: 'Delete this link?',
          description: 'Whoever has it can’t open it any more. The documents stay.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (isSure) await publicLinks.remove(link.id)
      },
    },
  ]
  return (
    <>
      <Toolbar>
        <p className="text-muted-foreground">
          Whoever has a link fills in the template without an account, and has the document at once.
        </p>
        {canEdit && <CommandButton command={add} variant="default" className="ml-auto" />}
      </Toolbar>
      <DataTable
        label="Public links"
        columns={columns}
        rows={query.data}
        query={query}
        rowId={({ id }) => id}
        fill
        onOpen={({ id }) => setShownId(id)}
        rowCommands={commandsOf}
        empty={
          <EmptyState
            icon={Link2}
            title="No public links yet"
            description="Send customers a link under which they fill in their own agreement."
            command={add}
          />
        }
      />
      {edited && workspaceId && (
        <PublicLinkDialog
          workspaceId={workspaceId}
          link={edited === 'new' ? undefined : edited}
          onMade={setShownId}
          onClose={() => setEdited(undefined)}
        />
      )}
      {shown && (
        <PublicLinkView link={shown} title={titleOf(shown)} onClose={() => setShownId(undefined)} />
      )}
    </>
  )
}

/**
 * The parent mounts this view only while a link is chosen, so the link is required and the dialog
 * is open from its first render.
 */
interface PublicLinkViewProps {
  link: TemplatePublicLink
  title: string
  onClose: () => void
}

/** Its address, and who filled it in. */
function PublicLinkView({ link, title, onClose }: PublicLinkViewProps) {
  const { moment } = useNotation()
  // Narrowed by link_id to this one link, the same one whose submissions the query below reads.
  // Keep the two on the same id, or changes would be watched for one link and shown for another.
  useLiveRows(['patternly_public_link_submissions'], 'link_id', link.id)
  const query = useQuery(submissions(link.id))
  return (
    <Dialog open onOpenChange={onClose} title={title} size="md" isLive>
      <DialogBody className="pb-5">
        {worksStill(link) && (
          <Field label="Link">
            <div className="flex gap-2">
              <Input
                readOnly
                value={linkAddress(link)}
                onFocus={(event) => event.currentTarget.select()}
              />
              <Button variant="outline" onClick={() => copyLink(linkAddress(link))}>
                <Copy aria-hidden /> Copy
              </Button>
            </div>
          </Field>
        )}
        <QueryView
          query={query}
          failure="The list could not be loaded."
          empty={<p className="text-muted-foreground">No submissions yet.</p>}
        >
          {(rows) => (
            <ul className="flex flex-col divide-y rounded-lg border">
              {rows.map((row) => (
                <li key={row.id} className="px-3 py-2">
                  <p className="flex items-center gap-2">
                    <span dir="auto" className="min-w-0 flex-1 truncate font-medium">
                      {row.submitter_name || row.submitter_email || 'Anonymous'}
                    </span>
                    <Badge tone={row.status === 'completed' ? 'neutral' : 'destructive'}>
                      {row.status}
                    </Badge>
                    {row.document && (
                      <IconButton
                        icon={Download}
                        size="icon-sm"
                        label={`Download “${row.document.title}”`}
                        onClick={() => void downloadDocuments([row.document!])}
                      />
                    )}
                  </p>
                  <p className="text-muted-foreground text-xs">{moment(row.created_at)}</p>
                  {row.error_message && <p className="text-destructive">{row.error_message}</p>}
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
