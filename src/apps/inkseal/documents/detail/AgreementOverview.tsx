import {
  BellRing,
  CalendarClock,
  CalendarPlus,
  CircleCheck,
  Flag,
  Folder,
  Hourglass,
  Link2,
  ListOrdered,
  Pencil,
  Send,
  User,
} from 'lucide-react'
import { useState } from 'react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { dayOf, daysBetween, localToday } from '#lib/day.ts'
import { isFilled } from '#lib/signing/fieldTypes.ts'
import { isSignerDone, mustSign } from '#lib/signing/signers.ts'
import { plural } from '#lib/text.ts'
import { moveToFolder } from '../../records/agreements.ts'
import { documentRecords, isOverdue } from '../../records/documents.ts'
import { useAgreementFields } from '../../records/fields.ts'
import { useInksealFolders } from '../../records/folders.ts'
import { TagEditor } from '../../tags/TagEditor.tsx'
import { folderPaths } from '../MoveDialog.tsx'
import type { TabProps } from './AgreementTabContent.tsx'
import { copySigningLink } from './copySigningLink.ts'
import { DetailRow } from './DetailRow.tsx'
import { DetailsDialog } from './DetailsDialog.tsx'

const shownDay = (time: string | null) => (time ? writeDay(dayOf(new Date(time))) : '—')

/** What the agreement waits for, and the facts around it. */
export function AgreementOverview({
  agreement,
  signers,
  current,
  isReminding,
  onRemind,
  onEditing,
}: TabProps) {
  const { id, status, expires_at, message } = agreement
  const nameOf = usePeople([agreement.created_by])
  const { fields } = useAgreementFields(id)
  const { tree } = useInksealFolders(agreement.workspace_id)
  const [isEditing, setEditing] = useState(false)
  const needed = signers.filter(mustSign)
  const done = needed.filter(isSignerDone)
  const filled = fields.filter(({ value }) => isFilled(value))
  const declined = signers.find((signer) => signer.status === 'declined')
  const unreached = current.find(({ mail_error }) => mail_error)
  const edit = (next: boolean) => {
    setEditing(next)
    onEditing(next)
  }

  return (
    <div className="flex flex-col gap-5">
      {current.length > 0 && status !== 'expired' && (
        <Notice
          tone={isOverdue(agreement, new Date().toISOString()) ? 'warning' : 'info'}
          title={`Waits for ${current.map(({ name }) => name).join(', ')}`}
          actions={
            <>
              {unreached && (
                <Button size="sm" variant="outline" onClick={() => copySigningLink(unreached.id)}>
                  <Link2 aria-hidden /> Copy link
                </Button>
              )}
              <Button size="sm" variant="outline" busy={isReminding} onClick={() => onRemind()}>
                <BellRing aria-hidden /> Remind
              </Button>
            </>
          }
        >
          {unreached && `${unreached.name} has no letter yet: ${unreached.mail_error}`}
        </Notice>
      )}
      {status === 'expired' && (
        <Notice
          tone="warning"
          title="The time to sign has run out"
          actions={
            <Button size="sm" variant="outline" onClick={() => giveTime(id)}>
              <CalendarClock aria-hidden /> Give two more weeks
            </Button>
          }
        >
          What was signed so far still counts. Another day can be chosen under “Settings”.
        </Notice>
      )}
      {declined && (
        <Notice tone="destructive" title={`${declined.name} declined`}>
          {declined.decline_reason}
        </Notice>
      )}
      <FigureRow>
        <Figure label="Signed" value={`${done.length} of ${needed.length}`} />
        <Figure label="Fields filled" value={`${filled.length} of ${fields.length}`} />
        <Figure label={leftLabel(status)} value={timeLeft(status, expires_at)} />
      </FigureRow>
      {message && (
        <blockquote className="whitespace-pre-wrap border-l-2 pl-3 text-muted-foreground">
          {message}
        </blockquote>
      )}
      <section aria-label="Details">
        <div className="mb-3 flex items-center justify-between">
          <h3 className="font-medium">Details</h3>
          <Button size="sm" variant="ghost" onClick={() => edit(true)}>
            <Pencil aria-hidden /> Edit
          </Button>
        </div>
        <dl className="grid grid-cols-2 gap-x-6 gap-y-4">
          <DetailRow icon={User} label="Made by" value={nameOf(agreement.created_by).name} />
          <DetailRow icon={CalendarPlus} label="Created" value={shownDay(agreement.created_at)} />
          <DetailRow icon={Send} label="Sent" value={shownDay(agreement.sent_at)} />
          <DetailRow
            icon={CalendarClock}
            label={agreement.scheduled_send_at && status === 'draft' ? 'Goes out' : 'Expires'}
            value={shownDay(
              (status === 'draft' && agreement.scheduled_send_at) || agreement.expires_at,
            )}
          />
          <DetailRow
            icon={CircleCheck}
            label="Completed"
            value={shownDay(agreement.completed_at)}
          />
          <DetailRow icon={Flag} label="Priority" value={agreement.priority} />
          <DetailRow
            icon={ListOrdered}
            label="Signing order"
            value={agreement.signing_order === 'sequential' ? 'One after another' : 'All at once'}
          />
          <DetailRow icon={Hourglass} label="Type" value={agreement.document_type} />
        </dl>
      </section>
      <section aria-label="Filed" className="grid grid-cols-2 items-start gap-x-6">
        <div>
          <h3 className="mb-2 flex items-center gap-1.5 font-medium">
            <Folder aria-hidden className="size-4 text-muted-foreground" /> Folder
          </h3>
          <Select
            aria-label="Folder"
            value={agreement.folder_id ?? 'none'}
            onValueChange={(folder) => moveToFolder([id], folder === 'none' ? null : folder)}
            options={[{ value: 'none', label: 'No folder' }, ...folderPaths(tree)]}
          />
        </div>
        <div>
          <h3 className="mb-2 font-medium">Tags</h3>
          <TagEditor agreements={[agreement]} />
        </div>
      </section>
      {isEditing && <DetailsDialog agreement={agreement} onClose={() => edit(false)} />}
    </div>
  )
}

/** Its signers hear of it. */
async function giveTime(id: string) {
  const until = new Date(Date.now() + 14 * 24 * 3_600_000).toISOString()
  await documentRecords.update({ id, expires_at: until }).then(
    () => toast.success('It can be signed again, and the signers hear of it'),
    // The failure was told already.
    () => {},
  )
}

const leftLabel = (status: string) => (status === 'completed' ? 'Time to sign' : 'Time left')

function timeLeft(status: string, expires: string | null): string {
  if (status === 'completed') return 'Signed'
  if (status === 'expired') return 'Expired'
  if (!expires) return 'No end'
  const days = daysBetween(localToday(), dayOf(new Date(expires)))
  return days < 0 ? 'Over' : days === 0 ? 'Today' : plural(days, 'day')
}
