/*
 * Shows a matter as its client sees it, beside the list of people who hold a link to it. For a
 * stored matter, both the preview and the links are read from the database; for a sample the
 * preview is computed locally and the list stays empty. Those who may edit can invite a client
 * through `InviteDialog` or close a link through `revoke`. Both name `juriva_client_links` as
 * changed when they write, the same table the list is read from.
 */
import { useQuery } from '@tanstack/react-query'
import { DoorOpen, Send } from 'lucide-react'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { requireName } from '#core/workspaces/nameWorkspace.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { isEmail } from '#lib/email.ts'
import { useJuriva } from '../parts/useJuriva.ts'
import { JurivaPortalMatter } from '../portal/JurivaPortalMatter.tsx'
import type { PortalMatter } from '../portal/portalMatter.ts'
import { shownMatter } from '../portal/samplePortal.ts'
import { type Matter, parties } from '../records/matters.ts'
import { isSample, useSampleList } from '../records/sampled.ts'
import { sampleEvents } from '../records/samples/events.ts'
import type { MatterTabProps } from './matterTabs.ts'

/** Without the token: the link itself goes out by mail alone. */
type ClientLink = Pick<
  Row<'juriva_client_links'>,
  'id' | 'email' | 'name' | 'is_active' | 'seen_at' | 'created_at'
>

/**
 * The matter's id is part of the key, so each matter has its own cached list. Samples have no rows
 * in the database, so the query is switched off for them.
 */
const linksOf = (matterId: string) =>
  tableQuery<ClientLink[]>({
    key: ['juriva-client-links', matterId],
    tables: ['juriva_client_links'],
    enabled: !isSample(matterId),
    // Oldest link first. The abort signal lets the query library cancel the request when the
    // result is no longer wanted, and a missing result becomes an empty list.
    read: async (signal) =>
      dataOf(
        await supabase
          .from('juriva_client_links')
          .select('id, email, name, is_active, seen_at, created_at')
          .eq('matter_id', matterId)
          .order('created_at')
          .abortSignal(signal),
      ) ?? [],
  })

/**
 * Names the matter and event tables, since the preview is drawn from both; a change to either can
 * alter what the client sees.
 */
const shownOf = (matterId: string) =>
  tableQuery<PortalMatter | null>({
    key: ['juriva-shown-matter', matterId],
    tables: ['juriva_matters', 'juriva_events'],
    enabled: !isSample(matterId),
    // The cast through `unknown` switches off type checking, so `PortalMatter` and what the
    // database function returns must be kept in step by hand.
    read: async () =>
      (await callDatabase('juriva_shown', { p_matter_id: matterId })) as unknown as PortalMatter,
  })

/** What the client sees of this matter, and who can open it. */
export default function ClientTab({ matter }: MatterTabProps) {
  const { canEdit } = useJuriva()
  const { moment } = useNotation()
  // Called for every matter, as hooks may not be conditional, but used only for the preview of a
  // sample.
  const events = useSampleList(sampleEvents)
  const isMade = isSample(matter.id)
  // A sample passes `undefined` instead of an id, having no stored rows to follow.
  useLiveRows(['juriva_client_links'], 'matter_id', isMade ? undefined : matter.id)
  const links = useQuery(linksOf(matter.id))
  const shown = useQuery(shownOf(matter.id))
  const [isInviting, setInviting] = useState(false)
  // A sample is turned into the client's view here in the browser. For a stored matter the
  // database decides what is shown, so the preview follows the same function rather than a second
  // set of rules. Until it arrives the section holds only its title.
  const preview = isMade ? shownMatter(matter, events) : shown.data

  // Closes a link by clearing `is_active` instead of deleting the row, so the person stays in the
  // list as "Closed" and merely loses the button.
  const revoke = async ({ id, email }: ClientLink) => {
    const agreed = await confirm({
      title: `Close the page for ${email}?`,
      description: 'Their link stops working at once.',
      confirmLabel: 'Close',
      destructive: true,
    })
    // Nothing has been written up to here, so declining leaves the link as it was.
    if (!agreed) return
    await write({
      run: async () => {
        // This only prepares the update; a supabase query is sent when it is awaited, after the
        // next line has narrowed it to one id.
        const changed = supabase.from('juriva_client_links').update({ is_active: false })
        // Asking for the changed row with `single` turns an update that matched no row into an
        // error. Without it, such an update would look like a success.
        dataOf(await changed.eq('id', id).select('id').single())
      },
      changes: ['juriva_client_links'],
    })
  }
  // In each row of the list, a closed link says "Closed" even if it was opened before; otherwise
  // the row tells when it was opened or that it was not. The address moves to the second line when
  // there is a name, and stands in the first when there is none.
  return (
    <div className="grid grid-cols-1 items-start gap-6 @4xl/view:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]">
      <Section title="What the client sees">
        {preview && <JurivaPortalMatter matter={preview} isOpen onToggle={() => undefined} />}
      </Section>
      <Section
        title="Who can open it"
        actions={
          canEdit &&
          !isMade && (
            <Button variant="outline" size="sm" onClick={() => setInviting(true)}>
              <Send aria-hidden /> Invite
            </Button>
          )
        }
      >
        <QueryView
          query={isMade ? { data: [], error: null, refetch: () => undefined } : links}
          failure="The links could not be loaded."
          empty={
            <EmptyState
              icon={DoorOpen}
              title="Nobody yet"
              description="Clients get a link by mail, and open it with a code."
            />
          }
        >
          {(found) => (
            <ul className="divide-y rounded-lg border bg-card">
              {found.map((link) => (
                <li key={link.id} className="flex items-center gap-3 px-4 py-2.5">
                  <div className="min-w-0 flex-1">
                    <p className="truncate font-medium">{link.name ?? link.email}</p>
                    <p className="truncate text-muted-foreground text-xs">
                      {[
                        link.name && link.email,
                        !link.is_active
                          ? 'Closed'
                          : link.seen_at
                            ? `Opened ${moment(link.seen_at)}`
                            : 'Not opened yet',
                      ]
                        .filter(Boolean)
                        .join(' · ')}
                    </p>
                  </div>
                  {canEdit && link.is_active && (
                    <Button variant="ghost" size="sm" onClick={() => void revoke(link)}>
                      Close
                    </Button>
                  )}
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </Section>
      {isInviting && <InviteDialog matter={matter} onClose={() => setInviting(false)} />}
    </div>
  )
}

/**
 * Mounted only while inviting, so each opening starts with nothing typed.
 */
function InviteDialog({ matter, onClose }: { matter: Matter; onClose: () => void }) {
  const { currentWorkspace } = useWorkspace()
  const clients = parties.useList(matter.id).rows.filter(({ role }) => role === 'client')
  // Holds only the fields that were edited, not the whole form, so that suggestions arriving later
  // can still fill the others.
  const [typed, setForm] = useState<{ email?: string; name?: string }>({})
  // Suggests the first client among the parties and lays the typed values over it. Editing just
  // the name leaves the suggested email in place. A field that was emptied holds an empty string,
  // which still wins, so the suggestion does not come back while someone is clearing it.
  const form = { email: clients[0]?.email ?? '', name: clients[0]?.name ?? '', ...typed }
  const save = async () => {
    // The returned key matches the `name` of the email field, which ties the message to that
    // input. Returning here also means that nothing is sent.
    if (!isEmail(form.email.trim())) return { email: 'This is no e-mail address.' }
    // Awaited before the write, so if this rejects, no invitation goes out.
    await requireName(currentWorkspace)
    await write({
      run: () =>
        callDatabase('juriva_invite_client', {
          p_matter_id: matter.id,
          p_email: form.email,
          p_name: form.name,
        }),
      changes: ['juriva_client_links'],
      success: 'The invitation is on its way',
    })
  }
  return (
    <FormDialog
      title="Invite the client"
      description="They get a link to their own page, where they see how the matter stands and write to you."
      size="sm"
      submitLabel="Send invitation"
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Email" name="email">
        <Input value={form.email} onValueChange={(email) => setForm({ ...typed, email })} />
      </Field>
      <Field label="Name" optional>
        <Input value={form.name} onValueChange={(name) => setForm({ ...typed, name })} />
      </Field>
    </FormDialog>
  )
}
