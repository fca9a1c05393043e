import { Copy, Link2, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { publicLink } from '#core/data/pageSettings.ts'
import { copyLink } from '#core/outside/ShareLinkDialog.tsx'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { type Day, localToday } from '#lib/day.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import {
  changeRecordings,
  type MeetingRecording,
  type RecordingShare,
  shares,
} from '../records/recordings.ts'

const addressOf = ({ token }: Pick<RecordingShare, 'token'>) => publicLink(`/recording/${token}`)

/** Who hears a recording: members, some of them, and whoever has a link. */
export function ShareDialog({
  recording,
  onClose,
}: {
  recording: MeetingRecording
  onClose: () => void
}) {
  const { userId } = useGatheron()
  const { date } = useNotation()
  const { rows } = shares.useList(recording.id)
  const colleagues = useColleagues()
  const [lastDay, setLastDay] = useState<Day | null>(null)
  const [hasText, setHasText] = useState(true)
  const isMine = recording.created_by === userId
  const people = rows.filter(({ shared_with_email }) => shared_with_email)
  const links = rows.filter(({ is_public }) => is_public)
  const shareWith = async (email: string) => {
    await shares.add({
      recording_id: recording.id,
      shared_with_email: email.toLowerCase(),
      is_public: false,
    })
    toast.success(`Shared with ${email}`)
  }
  const makeLink = async () => {
    const link = await shares.add({
      recording_id: recording.id,
      is_public: true,
      permission_level: hasText ? 'view' : 'listen',
      // Through the whole of its last day.
      expires_at: lastDay && new Date(`${lastDay}T23:59:59`).toISOString(),
    })
    toast.success('Public link created')
    await copyLink(addressOf(link))
  }
  return (
    <Dialog open onOpenChange={onClose} title={`Share “${recording.title}”`}>
      <DialogBody>
        <Switch
          label="All members of the workspace hear it"
          description={
            isMine
              ? 'Otherwise only you, and those whom you choose here.'
              : 'Whoever recorded it says so.'
          }
          disabled={!isMine}
          checked={!recording.is_private}
          onCheckedChange={(isOpen) =>
            void changeRecordings([recording.id], { is_private: !isOpen })
          }
        />
        {recording.is_private && (
          <Field label="Colleagues">
            {people.length > 0 && (
              <ul className="mb-2 divide-y rounded-lg border">
                {people.map(({ id, shared_with_email }) => (
                  <li key={id} className="flex min-h-10 items-center gap-2 px-3">
                    <span className="min-w-0 flex-1 truncate">{shared_with_email}</span>
                    <IconButton
                      icon={Trash2}
                      label="Stop sharing"
                      onClick={() => void shares.remove(id)}
                    />
                  </li>
                ))}
              </ul>
            )}
            <Combobox
              aria-label="Share with a colleague"
              value={null}
              placeholder="Share with a colleague…"
              emptyText="Nobody else is here."
              options={colleagues
                .filter(
                  ({ userId: id, email }) =>
                    id !== userId &&
                    !people.some((share) => share.shared_with_email === email.toLowerCase()),
                )
                .map(({ name, email }) => ({ value: email, text: name, detail: email }))}
              onValueChange={shareWith}
            />
          </Field>
        )}
        <section className="flex flex-col gap-3 border-t pt-4">
          <h3 className="font-medium">For people outside</h3>
          {links.map((link) => (
            <div key={link.id} className="flex items-center gap-2 rounded-lg border px-3 py-2">
              <Link2 aria-hidden className="size-4 text-muted-foreground" />
              <span className="min-w-0 flex-1 truncate">
                {link.permission_level === 'view' ? 'Sound and text' : 'Sound alone'},{' '}
                {link.expires_at ? `until ${date(link.expires_at)}` : 'without an end'}
              </span>
              <IconButton icon={Copy} label="Copy link" onClick={() => copyLink(addressOf(link))} />
              <IconButton
                icon={Trash2}
                label="End link"
                onClick={() => void shares.remove(link.id)}
              />
            </div>
          ))}
          <div className="flex flex-wrap items-end gap-3">
            <Field label="Works until" className="flex-1 basis-40">
              <DatePicker
                min={localToday()}
                value={lastDay}
                placeholder="You end it"
                onValueChange={setLastDay}
              />
            </Field>
            <Switch label="With its text" checked={hasText} onCheckedChange={setHasText} />
            <Button variant="outline" onClick={makeLink}>
              <Link2 aria-hidden /> Create link
            </Button>
          </div>
        </section>
      </DialogBody>
      <div className="h-5" />
    </Dialog>
  )
}
