/*
 * Shows the video, sound or picture that belongs to a question, chosen by the media's type. A
 * linked video goes into the frame of a known host if there is one, and otherwise into the
 * browser's own video element. Sound gets a bar of controls whose state follows the events of a
 * hidden audio element. Stored addresses pass through mediaAddress first, and a button to remove
 * the media appears only where onRemove is given.
 */
import { Pause, Play, Volume2, VolumeX, X } from 'lucide-react'
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react'
import type { QuestionMedia } from '#lib/forms/form.ts'
import { videoEmbedUrl } from '#lib/richText/videoEmbedUrl.ts'
import { mediaAddress } from './formLook.ts'

interface MediaProps {
  media: QuestionMedia
  onRemove?: () => void
}

/** The players that learn least of who watches. Any other link is played by the browser itself. */
function playerOf(link: string): { src: string; allow: string } | undefined {
  const address = videoEmbedUrl(link)
  if (address?.startsWith('https://www.youtube.com/embed/')) {
    return {
      src: address.replace('www.youtube.com', 'www.youtube-nocookie.com'),
      allow:
        'accelerometer; autoplay; clipboard-write; encrypted-media; gyroscope; picture-in-picture',
    }
  }
  // The parameter dnt=1 asks the player not to track the viewer. Adding it with a question mark
  // relies on an address that has no query yet.
  return address?.startsWith('https://player.vimeo.com/')
    ? { src: `${address}?dnt=1`, allow: 'autoplay; fullscreen; picture-in-picture' }
    : undefined
}

/** One of our own, or what its author linked to. */
const sourceOf = ({ url }: QuestionMedia) =>
  mediaAddress(url) ?? (/^https?:\/\//.test(url) ? url : undefined)

/**
 * Placed absolutely in the corner, so it needs a positioned parent, which Framed provides.
 */
const RemoveButton = ({ onRemove }: { onRemove: () => void }) => (
  <button
    type="button"
    aria-label="Remove media"
    onClick={onRemove}
    className="absolute end-2 top-2 grid size-7 place-items-center rounded-full bg-black/60 text-white"
  >
    <X aria-hidden className="size-4" />
  </button>
)

const Framed = ({ onRemove, children }: Pick<MediaProps, 'onRemove'> & { children: ReactNode }) => (
  <div className="relative overflow-hidden rounded-lg">
    {children}
    {onRemove && <RemoveButton onRemove={onRemove} />}
  </div>
)

export function VideoEmbed({ media, onRemove }: MediaProps) {
  // Only media marked as a link is tried as an embed. Everything else, and links to no known host,
  // falls through to the video element.
  const player = media.source === 'link' ? playerOf(media.url) : undefined
  return (
    <Framed onRemove={onRemove}>
      {player ? (
        <iframe
          title="Video"
          {...player}
          allowFullScreen
          referrerPolicy="strict-origin-when-cross-origin"
          className="aspect-video w-full border-0"
        />
      ) : (
        // biome-ignore lint/a11y/useMediaCaption: authors bring their own films.
        <video src={sourceOf(media)} controls preload="metadata" className="max-h-100 w-full" />
      )}
    </Framed>
  )
}

/**
 * Drops fractions and has no hours: 75.9 gives 1:15, and 3600 gives 60:00.
 */
const clock = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`

export function AudioPlayer({ media, onRemove }: MediaProps) {
  const sound = useRef<HTMLAudioElement>(null)
  const [isPlaying, setPlaying] = useState(false)
  const [isMuted, setMuted] = useState(false)
  const [at, setAt] = useState(0)
  // In seconds, with 0 for not known: before the metadata has loaded, or for a stream without an
  // end, whose duration is Infinity. The bar then stays empty and seeking does nothing.
  const [length, setLength] = useState(0)
  useEffect(() => {
    if (sound.current) sound.current.muted = isMuted
  }, [isMuted])
  // Does not set isPlaying on success; the element's play and pause events do, so the icon is also
  // right when playback stops by itself. The promise of play() rejects if the browser refuses or
  // the source fails, and the catch then puts the icon back to Play.
  const toggle = () => {
    if (isPlaying) sound.current?.pause()
    else void sound.current?.play().catch(() => setPlaying(false))
  }
  // Turns the place of the click into a share of the length: on a bar that starts at 100 and is
  // 200 wide, a click at 150 is a quarter, or 15 seconds of 60. It measures from the left, which
  // is why the whole player is fixed to dir="ltr".
  const seek = ({ clientX, currentTarget }: MouseEvent) => {
    if (!length || !sound.current) return
    const { left, width } = currentTarget.getBoundingClientRect()
    sound.current.currentTime = ((clientX - left) / width) * length
  }
  const Icon = isPlaying ? Pause : Play
  const Volume = isMuted ? VolumeX : Volume2
  return (
    <div dir="ltr" className="flex items-center gap-3 rounded-lg border bg-field px-3 py-2">
      {/* biome-ignore lint/a11y/useMediaCaption: authors bring their own recordings. */}
      <audio
        ref={sound}
        src={sourceOf(media)}
        preload="metadata"
        onPlay={() => setPlaying(true)}
        onPause={() => setPlaying(false)}
        onEnded={() => setPlaying(false)}
        onTimeUpdate={({ currentTarget }) => setAt(currentTarget.currentTime)}
        onLoadedMetadata={({ currentTarget: { duration } }) =>
          setLength(Number.isFinite(duration) ? duration : 0)
        }
      />
      <button
        type="button"
        aria-label={isPlaying ? 'Pause' : 'Play'}
        onClick={toggle}
        className="grid size-9 shrink-0 place-items-center rounded-full bg-primary-fill text-white"
      >
        <Icon aria-hidden className="size-4" />
      </button>
      <span className="text-base tabular-nums">{clock(at)}</span>
      <button
        type="button"
        aria-label="Go to another place in the recording"
        onClick={seek}
        className="h-6 min-w-0 flex-1"
      >
        <span className="block h-1.5 overflow-hidden rounded-full bg-accent">
          <span
            className="block h-full bg-primary-fill"
            style={{ width: length ? `${(at / length) * 100}%` : 0 }}
          />
        </span>
      </button>
      <span className="text-base text-muted-foreground tabular-nums">{clock(length)}</span>
      <button
        type="button"
        aria-label="Mute"
        aria-pressed={isMuted}
        onClick={() => setMuted(!isMuted)}
        className="grid size-8 place-items-center rounded-md hover:bg-accent"
      >
        <Volume aria-hidden className="size-4" />
      </button>
      {onRemove && (
        <button
          type="button"
          aria-label="Remove media"
          onClick={onRemove}
          className="grid size-8 place-items-center rounded-md hover:bg-accent"
        >
          <X aria-hidden className="size-4" />
        </button>
      )}
    </div>
  )
}

/** What an author has put to a question, whatever it is. */
export function QuestionMediaView({ media, onRemove }: MediaProps) {
  // Any type other than video and audio is treated as a picture.
  if (media.type === 'video') return <VideoEmbed media={media} onRemove={onRemove} />
  if (media.type === 'audio') return <AudioPlayer media={media} onRemove={onRemove} />
  // Unlike sourceOf, this has no fallback to an outside link: a picture that mediaAddress cannot
  // place draws nothing, not even the remove button.
  const picture = mediaAddress(media.url)
  return picture ? (
    <Framed onRemove={onRemove}>
      <img src={picture} alt="" className="max-h-80 w-full object-contain" />
    </Framed>
  ) : null
}
