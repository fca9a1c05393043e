/*
 * Shows a shared recording to whoever opens its link: title, date, a player and the text with
 * times to jump to. `SharedView` fetches the recording by the token from the address and hands it
 * to `ReadyRecording`. That component holds the sound's address in state, because `useSound` can
 * ask for a fresh one while the page stays open.
 */
import { useRef, useState } from 'react'
import { useParams } from 'react-router'
import { callOutside } from '#core/outside/callOutside.ts'
import { SharedView } from '#core/outside/SharedView.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { SharedRecording as Shared } from '#lib/recordings/sharedRecording.ts'
import { writeLength } from '../parts/length.ts'
import { useSound } from '../parts/useSound.ts'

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
      {(recording) => <ReadyRecording recording={recording} token={token} />}
    </SharedView>
  )
}

function ReadyRecording({ recording, token }: { recording: Shared; token: string }) {
  const { title, company, recorded_at, segments } = recording
  // Starts with the address that came with the recording. From then on state decides, so a changed
  // prop alone wouldn't replace it.
  const [url, setUrl] = useState(recording.url)
  const player = useRef<HTMLAudioElement>(null)
  // Asks for the whole recording again but uses only its address. That is both stored and
  // returned: state shows up with the next render, while `useSound` gets the new address at once.
  const { sound, seek, failure } = useSound(player, async () => {
    const fresh = await callOutside<Shared>('gatheron-shared', { body: { token } })
    setUrl(fresh.url)
    return fresh.url
  })
  // The date is written in the reader's language. A time alone wouldn't do as a key, since two
  // people may begin at the same moment, so the text is added. `content-visibility` lets the
  // browser skip drawing lines out of view while they all stay in the page.
  return (
    <main className="mx-auto w-full max-w-2xl px-5 py-10">
      {company && (
        <p dir="auto" className="text-lg text-muted-foreground">
          {company}
        </p>
      )}
      <h1 dir="auto" className="text-balance font-semibold text-2xl">
        {title}
      </h1>
      <p className="mt-1 text-lg text-muted-foreground">
        {new Intl.DateTimeFormat(undefined, { dateStyle: 'long' }).format(new Date(recorded_at))}
      </p>
      <audio ref={player} {...sound} controls src={url} className="sticky top-4 mt-6 w-full" />
      {failure && (
        <Notice tone="destructive" className="mt-4 text-base">
          {failure}
        </Notice>
      )}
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
