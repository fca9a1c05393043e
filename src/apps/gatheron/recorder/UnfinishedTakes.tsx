/*
 * Shows a notice for each take of this user that still lies on the device and that no window
 * holds, to be stored or discarded. Storing puts the kept seconds together, uploads them and only
 * then deletes them. After either action the list is read from the device again, so it follows
 * what is really there. One upload state is shared by all notices, which keeps the buttons of all
 * takes blocked while one is stored.
 */
import { useCallback, useEffect, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { writeLength } from '../parts/length.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import { abandonedTakes, forgetTake, readTake, type Take, withTake } from './takes.ts'
import { useRecordingUpload } from './useRecordingUpload.ts'

/** What was recorded on this device and never arrived: the window was closed, or the connection broke. */
export function UnfinishedTakes() {
  const { userId } = useGatheron()
  const { shortMoment } = useNotation()
  const { uploadFile, isUploading, uploadProgress } = useRecordingUpload()
  const [takes, setTakes] = useState<Take[]>([])
  const read = useCallback(async () => {
    // A device whose storage can't be read shows no takes, rather than an error.
    if (userId) setTakes(await abandonedTakes(userId).catch(() => []))
  }, [userId])
  useEffect(() => void read(), [read])

  const store = async (take: Take) => {
    // If another window holds the take, the work is skipped and nothing is uploaded.
    await withTake(take.id, async () => {
      await uploadFile(await readTake(take), {
        title: take.title,
        source: 'live',
        meetingId: take.meetingId,
        bookingId: take.bookingId,
        isPrivate: take.isPrivate,
        recordedAt: take.startedAt,
        workspaceId: take.workspaceId,
        key: `${take.userId}/${take.id}.webm`,
      })
      // Not reached when the upload throws, so the take stays for another try.
      await forgetTake(take.id)
    }).catch(() => {})
    // Has to come after the lock is let go: `abandonedTakes` leaves out takes with a held lock, so
    // a failed one would vanish from the list if it were read inside.
    await read()
  }
  const discard = async (take: Take) => {
    const agreed = await confirm({
      title: `Discard “${take.title}”?`,
      description: 'It is on this device alone, and can’t be brought back.',
      confirmLabel: 'Discard',
      destructive: true,
    })
    if (!agreed) return
    await forgetTake(take.id)
    await read()
  }
  return takes.map((take) => (
    <Notice
      key={take.id}
      tone="warning"
      title={`“${take.title}” isn’t stored yet`}
      actions={
        <>
          <Button size="sm" busy={isUploading} onClick={() => store(take)}>
            Store it
          </Button>
          <Button size="sm" variant="ghost" disabled={isUploading} onClick={() => discard(take)}>
            Discard
          </Button>
        </>
      }
    >
      Recorded {shortMoment(take.startedAt)}, {writeLength(take.seconds)} long. It waits on this
      device.
      {isUploading && <Progress label="Storing" value={uploadProgress} className="mt-2" />}
    </Notice>
  ))
}
