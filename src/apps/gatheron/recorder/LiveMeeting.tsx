/*
 * Leads through one live recording: a form with title, meeting and consent, then the running
 * recorder, then storing or discarding. `useAudioRecorder` holds the sound and its state, and that
 * state decides which part is shown. What the form says goes into the take at the start, so that
 * the take can still be stored from the device after this window is gone. Storing uploads the
 * sound first and forgets the take on the device only afterwards. The guard against leaving is up
 * only while leaving would interrupt or lose something.
 */
import { useQuery } from '@tanstack/react-query'
import { Circle, Mic, Pause, Play, Square } from 'lucide-react'
import { useEffect, useState } from 'react'
import { bookingsBetween, useMeetings } from '#apps/daymark/public.ts'
import { useDirtyFlag, useUnsavedChanges } from '#core/frame/UnsavedChangesGuard.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { Select } from '#core/ui/Select.tsx'
import { writeLength } from '../parts/length.ts'
import { useGatheron } from '../parts/useGatheron.ts'
import { forgetTake } from './takes.ts'
import { useAudioRecorder } from './useAudioRecorder.ts'
import { useRecordingChoices } from './useRecordingChoices.ts'
import { useRecordingUpload } from './useRecordingUpload.ts'
import { prepareWholeFile } from './wholeFile.ts'

interface LiveMeetingProps {
  /**
   * Called on cancelling and after discarding, when nothing was stored.
   */
  onEnd: () => void
  /**
   * Called with the id of the stored recording, after the upload has succeeded.
   */
  onStored: (recordingId: string) => void
}

/**
 * Asked while recording or paused, as long as the device keeps each second.
 */
const runningQuestion = {
  title: 'Stop recording?',
  description: 'What was said so far waits on this device, to be stored later.',
  confirmLabel: 'Stop and leave',
  cancelLabel: 'Go on recording',
  destructive: false,
}
/**
 * Asked as soon as one second could not be written to the device, whether the recording still runs
 * or has stopped.
 */
const unkeptQuestion = {
  title: 'Leave without storing?',
  description: 'This device can’t keep the recording: what was said is gone once you leave.',
  confirmLabel: 'Leave',
  cancelLabel: 'Stay',
}

/** Records a meeting that takes place now. */
export function LiveMeeting({ onEnd, onStored }: LiveMeetingProps) {
  const { workspaceId, userId } = useGatheron()
  const { shortMoment } = useNotation()
  const recorder = useAudioRecorder()
  const { uploadFile, isUploading, uploadProgress } = useRecordingUpload()
  // The function runs at the first render only, so the moment in the title doesn't move on while
  // the form is open.
  const [title, setTitle] = useState(() => `Meeting of ${shortMoment(new Date())}`)
  // Id of a meeting or of a booking, or empty for neither.
  const [chosen, setChosen] = useState('')
  const { keepsPrivate, microphone } = useRecordingChoices()
  // Stays undefined until somebody touches the checkbox, and follows the usual choice until then,
  // even if that arrives late. An explicit `false` is kept, because the default only replaces
  // undefined.
  const [isPrivate = keepsPrivate, setPrivate] = useState<boolean>()
  const [isAgreed, setAgreed] = useState(false)
  const meetings = useMeetingsAround(workspaceId)
  // An entry has one of the two ids, and the other becomes null. With nothing chosen, `find` gives
  // undefined and both are null.
  const { meetingId = null, bookingId = null } = meetings.find(({ id }) => id === chosen) ?? {}
  const { state, take, audioBlob, audioUrl } = recorder
  const isRunning = state === 'recording' || state === 'paused'
  /** What this window alone has would be gone with it. */
  const isAtRisk = isRunning || (recorder.isUnkept && state === 'stopped')
  // Runs once, when the screen opens, and so ahead of any recording made here.
  useEffect(prepareWholeFile, [])
  const { setDirty } = useUnsavedChanges()
  // A stopped take that the device has kept raises no question: it can be left and is offered
  // again by `UnfinishedTakes`.
  useDirtyFlag('gatheron-live', isAtRisk, recorder.isUnkept ? unkeptQuestion : runningQuestion)

  const start = () => {
    if (!workspaceId || !userId) return
    // Kept with every second on the device, so it has to be complete before the recording starts.
    // A title of spaces alone becomes "Meeting".
    const about = {
      userId,
      workspaceId,
      title: title.trim() || 'Meeting',
      meetingId,
      bookingId,
      isPrivate,
    }
    // Not awaited: a refused microphone doesn't throw here but comes back as `recorder.error`,
    // with the form still in front.
    void recorder.start(about, microphone)
  }
  const store = async () => {
    // Both are there only after the recorder has stopped and put its chunks together.
    if (!audioBlob || !take) return
    try {
      // The key is made of the take's user and id, just as `UnfinishedTakes` makes it. A second
      // try, here or there, therefore goes under the same key.
      const stored = await uploadFile(audioBlob, {
        title,
        source: 'live',
        meetingId,
        bookingId,
        isPrivate,
        recordedAt: take.startedAt,
        // Whoever looked into another workspace meanwhile doesn't tell it there.
        workspaceId: take.workspaceId,
        key: `${take.userId}/${take.id}.webm`,
      })
      // The recording has arrived by now, so a failure to clear the device must not count as a
      // failure to store.
      await forgetTake(take.id).catch(() => {})
      // The recorder is still `stopped` here, so for an unkept take `isAtRisk` remains true.
      // Without this line the guard would still ask about leaving when `onStored` moves on.
      setDirty('gatheron-live', false)
      onStored(stored.id)
    } catch {
      // Said already. It stays here and on the device, to be tried again.
    }
  }
  const discard = async () => {
    const agreed = await confirm({
      title: 'Discard this recording?',
      description: 'Nothing of what was said is kept.',
      confirmLabel: 'Discard',
      destructive: true,
    })
    if (!agreed) return
    // Deletes the chunks from the device too; otherwise the discarded take would be offered again
    // as an unfinished one.
    if (take) await forgetTake(take.id)
    // Drops the sound held in this window and sets the state back to `idle`, before the screen is
    // left.
    recorder.reset()
    onEnd()
  }

  return (
    <div className="mx-auto flex w-full max-w-xl flex-col gap-5 py-6">
      {state === 'idle' ? (
        <>
          <Notice title="Before you record">
            <p>
              Everybody in the meeting has to agree: in many places, recording somebody without
              their knowledge is a crime.
            </p>
            <p className="mt-1">
              Only your microphone is heard. With headphones on, the voices of the others are
              missing.
            </p>
          </Notice>
          <Card className="flex flex-col gap-4 p-5">
            <Field label="Title">
              <Input dir="auto" maxLength={300} value={title} onValueChange={setTitle} />
            </Field>
            {meetings.length > 0 && (
              <Field label="Belongs to" optional>
                <Select
                  value={chosen}
                  onValueChange={(id) => {
                    // The empty value is "No planned meeting".
                    setChosen(id)
                    const meeting = meetings.find((each) => each.id === id)
                    // Replaces whatever was typed. Going back to "No planned meeting" finds
                    // nothing and leaves the title as it is.
                    if (meeting) setTitle(meeting.title)
                  }}
                  options={[
                    { value: '', label: 'No planned meeting' },
                    ...meetings.map((meeting) => ({
                      value: meeting.id,
                      label: meeting.title,
                      detail: shortMoment(meeting.startsAt),
                    })),
                  ]}
                />
              </Field>
            )}
            <Checkbox
              label="Keep it to myself"
              description="Members hear all other recordings of the workspace. You can share it later."
              checked={isPrivate}
              onCheckedChange={setPrivate}
            />
            <Checkbox
              label="Everybody here has agreed to be recorded"
              checked={isAgreed}
              onCheckedChange={setAgreed}
            />
            {recorder.error && (
              <Notice tone="destructive" title="The microphone can’t be used">
                {recorder.error}
              </Notice>
            )}
            <div className="flex justify-end gap-2">
              <Button variant="ghost" onClick={onEnd}>
                Cancel
              </Button>
              <Button disabled={!isAgreed} onClick={start}>
                <Mic aria-hidden /> Start recording
              </Button>
            </div>
          </Card>
        </>
      ) : (
        <Card className="flex flex-col items-center gap-6 p-8">
          <p className="flex items-center gap-2 font-medium" aria-live="polite">
            <Circle
              aria-hidden
              className={
                state === 'recording'
                  ? 'size-3 fill-destructive text-destructive'
                  : 'size-3 fill-muted-foreground text-muted-foreground'
              }
            />
            {state === 'recording' ? 'Recording' : state === 'paused' ? 'Paused' : 'Recorded'}
          </p>
          <p className="font-semibold text-5xl tabular-nums">{writeLength(recorder.duration)}</p>
          {isRunning && (
            <span aria-hidden className="h-2 w-full max-w-xs overflow-hidden rounded-full bg-muted">
              <span
                className="block h-full rounded-full bg-primary"
                style={{ width: `${Math.min(100, Math.round(recorder.audioLevel * 200))}%` }}
              />
            </span>
          )}
          {recorder.isCutOff && (
            <Notice tone="warning" title="The microphone went away">
              Nothing more is being recorded. What was said until then is here: store it, and record
              the rest anew.
            </Notice>
          )}
          {recorder.isUnkept && (
            <Notice tone="warning">
              This device can’t keep the recording. Leave this window open until it is stored.
            </Notice>
          )}
          {isRunning ? (
            <div className="flex gap-2">
              {state === 'recording' ? (
                <Button variant="outline" onClick={recorder.pause}>
                  <Pause aria-hidden /> Pause
                </Button>
              ) : (
                <Button variant="outline" onClick={recorder.resume}>
                  <Play aria-hidden /> Go on
                </Button>
              )}
              <Button onClick={recorder.stop}>
                <Square aria-hidden /> Stop
              </Button>
            </div>
          ) : (
            <>
              {/* biome-ignore lint/a11y/useMediaCaption: its words are written down once it is stored. */}
              {audioUrl && <audio controls src={audioUrl} className="w-full" />}
              {isUploading && (
                <Progress label="Storing" value={uploadProgress} className="w-full" />
              )}
              <div className="flex gap-2">
                <Button variant="ghost" disabled={isUploading} onClick={discard}>
                  Discard
                </Button>
                <Button busy={isUploading} onClick={store}>
                  Store
                </Button>
              </div>
            </>
          )}
        </Card>
      )}
    </div>
  )
}

/**
 * In milliseconds: `hours(3)` is 10,800,000.
 */
const hours = (count: number) => count * 3_600_000

/**
 * Meetings and bookings in one shape for the select. `id` repeats whichever of `meetingId` and
 * `bookingId` is set, which is how the chosen value leads back to the right one.
 */
interface MeetingAround {
  id: string
  title: string
  startsAt: string
  meetingId?: string
  bookingId?: string
}

/** Those that may be the one that takes place now, guests' hours among them. */
function useMeetingsAround(workspaceId: string | undefined): MeetingAround[] {
  // Fixed at the first render, so that the span, and the questions asked with it, stay the same
  // while the form is open.
  const [now] = useState(Date.now)
  // Six hours in all: opened at 14:00, it reaches from 11:00 to 17:00.
  const [from, until] = [now - hours(3), now + hours(3)]
  const { occurrences } = useMeetings(workspaceId, from, until)
  // The same span as text, which is how the bookings are asked for; `useMeetings` takes the
  // numbers.
  const [first, last] = [new Date(from).toISOString(), new Date(until).toISOString()]
  // Empty until the bookings have loaded, so that meetings can be chosen already.
  const { data: bookings = [] } = useQuery(bookingsBetween(workspaceId, first, last))
  // Occurrences of one repeated meeting share its id, and the select needs each value once: only
  // the first occurrence given stays. Both kinds are then sorted by their start, compared as times
  // and not as text.
  return [
    ...occurrences
      .filter((meeting, i) => occurrences.findIndex(({ id }) => id === meeting.id) === i)
      .map(({ id, title, starts_at }) => ({ id, title, startsAt: starts_at, meetingId: id })),
    ...bookings.map(({ id, title, guest_name, starts_at }) => ({
      id,
      title: `${title} · ${guest_name}`,
      startsAt: starts_at,
      bookingId: id,
    })),
  ].sort((a, b) => Date.parse(a.startsAt) - Date.parse(b.startsAt))
}
