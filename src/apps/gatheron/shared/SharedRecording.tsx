import { useRef } from 'react'
import { useParams } from 'react-router'
import { SharedView } from '#core/outside/SharedView.tsx'
import type { SharedRecording as Shared } from '#lib/recordings/sharedRecording.ts'
import { writeLength } from '../parts/length.ts'

/** A recording for whoever has its link. */
export default function SharedRecording() {
  const { token = '' } = useParams()
  return (
    <SharedView<Shared>
      from="gatheron-shared"
      link={{ token }}
      noun="recording"
      titleOf={(recording) => recording?.title ?? 'Recording'}
    >
      {(recording) => <ReadyRecording recording={recording} />}
    </SharedView>
  )
}

function ReadyRecording({ recording }: { recording: Shared }) {
  const player = useRef<HTMLAudioElement>(null)
  const { title, recorded_at, segments, url } = recording
  const seek = (seconds: number) => {
    if (!player.current) return
    player.current.currentTime = seconds
    void player.current.play().catch(() => {})
  }
  return (
    <main className="mx-auto w-full max-w-2xl px-5 py-10">
      <h1 dir="auto" className="text-balance font-semibold text-2xl">
        {title}
      </h1>
      <p className="mt-1 text-lg text-muted-foreground">
        {new Intl.DateTimeFormat(undefined, { dateStyle: 'long' }).format(new Date(recorded_at))}
      </p>
      {/* biome-ignore lint/a11y/useMediaCaption: its words stand below, where they are shared. */}
      <audio ref={player} controls src={url} className="sticky top-4 mt-6 w-full" />
      <ol className="mt-6 flex flex-col gap-4">
        {segments.map(({ speaker, start_time, text }) => (
          <li
            key={`${start_time} ${text}`}
            dir="auto"
            className="text-lg [content-visibility:auto]"
          >
            <button
              type="button"
              className="finger-room mr-2 font-mono text-primary text-sm"
              onClick={() => seek(start_time)}
            >
              {writeLength(start_time)}
            </button>
            {speaker && <span className="mr-2 font-medium">{speaker}</span>}
            {text}
          </li>
        ))}
      </ol>
    </main>
  )
}
