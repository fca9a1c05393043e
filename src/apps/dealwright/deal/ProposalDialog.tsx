/*
 * Lets a user put together a proposal page, share it by link and manage the links made before. The
 * form's state feeds two places: `ProposalView` draws it as a live preview, and `create` sends it
 * to the database, which answers with the token for the link. Colour and logo are the exception
 * among the fields, as they are stored per user and come back in the next proposal. The list below
 * the form shows the deal's existing shares with their views, answers and the buttons to copy or
 * revoke them.
 */
import { Ban, Copy, ImagePlus } from 'lucide-react'
import { useRef, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { publicLink } from '#core/data/pageSettings.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { counted, writeDay } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { addDays, type Day, dayOf, localToday } from '#lib/day.ts'
import type { Deal } from '#lib/deals/deal.ts'
import { readObject, readText } from '#lib/read.ts'
import { ProposalView } from '../proposal/ProposalView.tsx'
import { useCrm } from '../records/crm.ts'
import { attachments } from './attachments.ts'
import { readLogo } from './readLogo.ts'
import { ShareViews } from './ShareViews.tsx'

/**
 * The message can speak of revoking because the sole update made through `shares` sets the status
 * to `revoked`. Another kind of update would need a different message.
 */
const shares = defineRecords({
  table: 'dealwright_deal_shares',
  key: 'dealwright-deal-shares',
  scope: 'deal_id',
  order: [['created_at', 'desc']],
  columns: [
    'id',
    'title',
    'created_by',
    'status',
    'expires_at',
    'view_count',
    'approved_at',
    'approved_by',
    'rejected_at',
    'rejected_reason',
  ],
  messages: { updated: 'Share link revoked' },
})

/** Whoever has the link can accept in the customer's name, so only its maker gets it. */
const copyOwn = async (p_id: string) =>
  copyLink(
    publicLink(
      `/proposals/${await callDatabase('own_outside_link', { p_kind: 'proposal', p_id })}`,
    ),
  )

interface ProposalDialogProps {
  deal: Deal
  onClose: () => void
}

/** A page for the customer, by link. The preview shows what they will see, and nothing else leaves the house. */
export function ProposalDialog({ deal, onClose }: ProposalDialogProps) {
  // These are the activities of the whole CRM, not of this deal, which is why the next steps are
  // filtered by deal id further down.
  const { activities, userId } = useCrm()
  const colleagues = useColleagues()
  const { rows } = shares.useList(deal.id)
  const { rows: files } = attachments.useList(deal.id)
  // The deal gives the title and the company name their first values. From then on they belong to
  // the form, and editing them leaves the deal alone.
  const [title, setTitle] = useState(`${deal.title} — Proposal`)
  const [description, setDescription] = useState('')
  const [companyName, setCompanyName] = useState(deal.companyName)
  // Starts at 30 days from today. Null means a link without an end.
  const [lastDay, setLastDay] = useState<Day | null>(addDays(localToday(), 30))
  // The choices that go out as the proposal's settings. Whether documents are shown has no tick of
  // its own: `create` derives it from whether any file is chosen.
  const [ticked, setTicked] = useState({
    showValue: true,
    showTimeline: false,
    requireApproval: true,
  })
  // Ids of the attachments to share, in the order they were ticked. The preview filters `files` by
  // them instead, so it lists the documents in the order of the file list.
  const [chosen, setChosen] = useState<string[]>([])
  // The house looks the same in its next proposal.
  const [look, setLook] = useStoredValue(`dealwright-proposal-look-${userId}`, (stored) => ({
    accentColor: readText(readObject(stored).accentColor, '#14b8a6'),
    logoUrl: readText(readObject(stored).logoUrl, ''),
  }))
  // The file input is hidden, and the visible logo button clicks it through this ref.
  const logo = useRef<HTMLInputElement>(null)
  // The share whose views are unfolded. A single id is held, so opening one closes another, and
  // pressing the open one again closes it.
  const [viewed, setViewed] = useState<string>()
  // Draws the checkbox for one key of `ticked`. The key type keeps a misspelt setting from
  // compiling.
  const tick = (key: keyof typeof ticked, label: string) => (
    <Checkbox
      label={label}
      checked={ticked[key]}
      onCheckedChange={(isOn) => setTicked({ ...ticked, [key]: isOn })}
    />
  )
  // Open tasks of this deal, the earliest first. Sorting comes before the cut to ten, otherwise
  // the nearest tasks could be the ones dropped. `filter` has already made a new array, so `sort`
  // doesn't reorder the shared activities. The dates are compared as text, which gives the right
  // order as long as they are written in one format.
  const nextSteps = activities
    .filter(
      ({ dealId, type, completedAt }) => dealId === deal.id && type === 'task' && !completedAt,
    )
    .sort((a, b) => (a.scheduledAt < b.scheduledAt ? -1 : 1))
    .slice(0, 10)

  // The share has to exist before there is a link to copy, since its token comes from the
  // database. If `write` rejects, the copying is never reached.
  const create = async () => {
    const token = await write({
      // The last day counts in full: a time without a zone is read as local, so the link runs
      // until 23:59:59 where the user is, and is then sent as UTC. Two hours ahead of UTC, that is
      // 21:59:59 UTC on the same day. Without a last day the null goes through as it is; the cast
      // merely satisfies the parameter's type.
      run: () =>
        callDatabase('dealwright_share_deal', {
          p_deal_id: deal.id,
          p_title: title,
          p_description: description,
          p_branding: { companyName, ...look },
          p_settings: { ...ticked, showDocuments: chosen.length > 0 },
          p_attachment_ids: chosen,
          p_expires_at: (lastDay && new Date(`${lastDay}T23:59:59`).toISOString()) as string,
        }),
      changes: ['dealwright_deal_shares'],
      success: 'Share link created!',
      failure: 'Failed to create share link',
    })
    // A failed copy is swallowed because the share has already been made by then. Its maker can
    // copy the link again from the list, where `copyOwn` asks the database for it.
    await copyLink(publicLink(`/proposals/${token}`)).catch(() => {})
  }

  return (
    <Dialog open size="xl" title="Send a proposal by link" onOpenChange={onClose}>
      <DialogBody className="grid grid-cols-1 gap-6 md:grid-cols-2">
        <div className="flex flex-col gap-4">
          <Form onSubmit={create} className="flex flex-col gap-3">
            <Field label="Title">
              <Input value={title} onChange={({ target }) => setTitle(target.value)} />
            </Field>
            <Field label="Introduction" optional>
              <Textarea
                value={description}
                onChange={({ target }) => setDescription(target.value)}
              />
            </Field>
            <Field label="For" optional>
              <Input value={companyName} onChange={({ target }) => setCompanyName(target.value)} />
            </Field>
            <div className="flex items-end gap-3">
              <Field label="Colour">
                <ColorButton
                  label="Colour"
                  value={look.accentColor}
                  onChange={(accentColor) => setLook({ ...look, accentColor })}
                />
              </Field>
              <Button variant="outline" onClick={() => logo.current?.click()}>
                <ImagePlus aria-hidden />
                {look.logoUrl ? 'Another logo' : 'Add a logo'}
              </Button>
              {look.logoUrl && (
                <Button variant="ghost" onClick={() => setLook({ ...look, logoUrl: '' })}>
                  Without it
                </Button>
              )}
              <input
                ref={logo}
                type="file"
                accept="image/*"
                hidden
                aria-label="Logo"
                onChange={({ target }) => {
                  // Taken out before the input is cleared, because clearing it also empties its
                  // list of files.
                  const [file] = target.files ?? []
                  // Without this, choosing the same picture again, say after removing the logo,
                  // would not fire a change event.
                  target.value = ''
                  // With no file chosen, the present logo stays.
                  if (!file) return
                  // A picture that can be read goes into the stored look, so it shows in the
                  // preview and is there next time. One that can't be read leaves the look as it
                  // was and tells the user.
                  readLogo(file).then(
                    (logoUrl) => setLook({ ...look, logoUrl }),
                    () => toast.error('This picture could not be read.'),
                  )
                }}
              />
            </div>
            {tick('showValue', 'Show the value')}
            {tick('showTimeline', 'Show the closing day and the next steps')}
            {tick('requireApproval', 'Ask for an answer')}
            {files.map(({ id, file_name }) => (
              <Checkbox
                key={id}
                label={file_name}
                checked={chosen.includes(id)}
                onCheckedChange={(isOn) =>
                  setChosen(isOn ? [...chosen, id] : chosen.filter((each) => each !== id))
                }
              />
            ))}
            <Field label="Works until" help="Leave it empty for a link without an end.">
              <DatePicker min={localToday()} value={lastDay} onValueChange={setLastDay} />
            </Field>
            <Button type="submit" className="w-fit">
              Create and copy link
            </Button>
          </Form>
          <ul className="flex flex-col divide-y">
            {rows.map((share) => (
              <li key={share.id} className="flex items-center gap-2 py-2">
                <div className="min-w-0 flex-1">
                  <p className="truncate">{share.title}</p>
                  <p className="text-muted-foreground text-xs">
                    <button
                      type="button"
                      aria-expanded={viewed === share.id}
                      className="underline underline-offset-2"
                      onClick={() => setViewed(viewed === share.id ? undefined : share.id)}
                    >
                      {counted(share.view_count, 'view')}
                    </button>
                    {share.expires_at && ` · until ${writeDay(dayOf(new Date(share.expires_at)))}`}
                    {share.rejected_reason && ` · “${share.rejected_reason}”`}
                  </p>
                  {viewed === share.id && <ShareViews shareId={share.id} />}
                </div>
                {share.approved_at && <Badge tone="success">Accepted by {share.approved_by}</Badge>}
                {share.rejected_at && <Badge tone="destructive">Declined</Badge>}
                {share.status === 'revoked' ? (
                  <Badge>Revoked</Badge>
                ) : (
                  <>
                    {share.created_by === userId && (
                      <IconButton
                        icon={Copy}
                        size="icon-sm"
                        label="Copy link"
                        onClick={() => void copyOwn(share.id)}
                      />
                    )}
                    <IconButton
                      icon={Ban}
                      size="icon-sm"
                      label="Revoke"
                      onClick={() => void shares.update({ id: share.id, status: 'revoked' })}
                    />
                  </>
                )}
              </li>
            ))}
          </ul>
        </div>
        <section aria-label="Preview" className="rounded-lg border bg-background p-6">
          <ProposalView
            proposal={{
              title,
              description,
              companyName,
              accentColor: look.accentColor,
              logoUrl: look.logoUrl || undefined,
              sender: colleagues.find((each) => each.userId === userId)?.name,
              ...(ticked.showValue && { value: deal.value, currency: deal.currency }),
              ...(ticked.showTimeline && {
                closeDate: deal.expectedCloseDate || undefined,
                nextSteps: nextSteps.map((step) => ({
                  title: step.title,
                  dueDate: step.scheduledAt,
                })),
              }),
              documents: files
                .filter(({ id }) => chosen.includes(id))
                .map((file) => ({ id: file.id, name: file.file_name, size: file.file_size })),
            }}
          />
        </section>
      </DialogBody>
    </Dialog>
  )
}
