/*
 * Holds the app's frame together and lays a live meeting over its views. Two flags, one for a
 * running meeting and one for the upload dialog, are shared by the command list, the buttons at
 * the top of the frame and whatever reads the context. While a meeting runs, the start buttons are
 * disabled, and the bottom bar and the tour give way. Recording and uploading end in the same
 * callback, which takes the id of the stored recording and goes to its page in the library.
 */
import { AudioLines, Circle, Upload } from 'lucide-react'
import { useCallback, useEffect, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { useFinder } from '#core/ui/finders.ts'
import { GatheronTour } from './GatheronTour.tsx'
import { GatheronMobileNav } from './parts/GatheronMobileNav.tsx'
import { writeLength } from './parts/length.ts'
import { GatheronContext } from './parts/recording.ts'
import { useGatheron } from './parts/useGatheron.ts'
import { LiveMeeting } from './recorder/LiveMeeting.tsx'
import { UploadDialog } from './recorder/UploadDialog.tsx'
import { searchTranscripts } from './records/transcripts.ts'
import { views } from './views.ts'

/** A workspace's recorded meetings: made, written down, and found again. */
export default function GatheronContent() {
  const { workspaceId, canEdit } = useGatheron()
  const navigate = useNavigate()
  // Takes a place without a leading slash: `library/42` becomes `/gatheron/library/42`. Memoised,
  // so it stays the same function for as long as `navigate` does.
  const open = useCallback((place: string) => void navigate(`/gatheron/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'gatheron', workspace_id: workspaceId })
  /** Remembered on each device. */
  const [isTourSeen, setTourSeen] = useStoredValue('gatheron-tour', (stored) => stored === true)
  const [isLive, setLive] = useState(false)
  const [isUploading, setUploading] = useState(false)
  // Only the path is taken, so a change of the query alone, such as another `?at=`, does not run
  // the effect below and leaves a running meeting up.
  const { pathname } = useLocation()
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever goes to another view leaves the meeting; what was recorded waits on the device.
  useEffect(() => setLive(false), [pathname])
  // Built anew on each render, so `available` follows `canEdit` and `isLive`.
  const commands: Command[] = [
    {
      id: 'gatheron.record',
      label: 'Start Live Meeting',
      icon: Circle,
      available: canEdit && !isLive,
      run: () => setLive(true),
    },
    {
      id: 'gatheron.upload',
      label: 'Upload Recording',
      icon: Upload,
      available: canEdit && !isLive,
      run: () => setUploading(true),
    },
  ]
  useCommands(commands)
  useFinder({
    group: 'Said in meetings',
    find: async (words) => {
      // The words are joined before their length is tested: `a` alone gives nothing and sends no
      // search, while `a` and `b` make `a b`, three characters, and are searched for.
      const text = words.join(' ')
      if (!workspaceId || text.length < 2) return []
      const hits = await searchTranscripts(text, workspaceId)
      // One recording can be hit at several moments, so the id joins the recording with the start
      // time.
      return hits.map((hit) => ({
        id: `${hit.recording_id} ${hit.start_time}`,
        label: hit.text,
        icon: AudioLines,
        detail: `${hit.recording_title}, ${writeLength(hit.start_time)}${hit.speaker && ` · ${hit.speaker}`}`,
        date: hit.recorded_at,
        // The raw start time goes into the address, while the written form from `writeLength` is
        // for reading only.
        run: () => open(`library/${hit.recording_id}?at=${hit.start_time}`),
      }))
    },
  })
  // Handed to both the live meeting and the upload dialog. It does not touch `isUploading`: the
  // dialog goes when its own `onClose` is called.
  const opened = (id: string) => {
    setLive(false)
    open(`library/${id}`)
  }
  const begin = {
    record: () => setLive(true),
    upload: () => setUploading(true),
    // Clears the remembered flag, but the tour still waits for its other conditions below: the
    // reader can edit and no meeting is live.
    showTour: () => setTourSeen(false),
  }
  // A meeting begun before the tour was closed hides the tour without marking it as seen, so it
  // comes back afterwards, from its first step.
  return (
    <GatheronContext value={begin}>
      <AppFrame
        app="meet"
        groups={views}
        notices={notices}
        bottomBar={isLive ? undefined : <GatheronMobileNav />}
        heading={isLive ? 'Live meeting' : undefined}
        top={
          canEdit && (
            <div className="mb-2 flex flex-col gap-1.5 px-1">
              <Button variant="destructive" size="sm" disabled={isLive} onClick={begin.record}>
                <Circle aria-hidden className="fill-current" /> Start Live Meeting
              </Button>
              <Button variant="outline" size="sm" disabled={isLive} onClick={begin.upload}>
                <Upload aria-hidden /> Upload Recording
              </Button>
            </div>
          )
        }
      >
        {isLive ? <LiveMeeting onEnd={() => setLive(false)} onStored={opened} /> : undefined}
      </AppFrame>
      {canEdit && !isLive && !isTourSeen && <GatheronTour onClose={() => setTourSeen(true)} />}
      {isUploading && <UploadDialog onStored={opened} onClose={() => setUploading(false)} />}
    </GatheronContext>
  )
}
