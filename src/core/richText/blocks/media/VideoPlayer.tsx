import { readFilled } from '#lib/read.ts'
import { videoEmbedUrl } from '#lib/richText/videoEmbedUrl.ts'
import type { FileAddress, MediaAttributes } from './fileAddress.ts'
import { MediaFailure } from './MediaFailure.tsx'

interface PlayerProps {
  attributes: MediaAttributes
  address: FileAddress
}

/** Plays a stored video, or one of a video service in that service's own player. */
export function VideoPlayer({ attributes, address }: PlayerProps) {
  const player = videoEmbedUrl(readFilled(attributes.url))
  const title = readFilled(attributes.name) ?? 'Video'
  if (player) {
    return (
      <iframe
        src={player}
        title={title}
        loading="lazy"
        allow="fullscreen; picture-in-picture; encrypted-media"
        // The services refuse pages that don't say where they are.
        referrerPolicy="strict-origin-when-cross-origin"
        sandbox="allow-scripts allow-same-origin allow-presentation allow-popups"
        className="aspect-video w-full rounded-lg border bg-muted"
      />
    )
  }
  if (address.error && !address.url) return <MediaFailure what="video" />
  return (
    // biome-ignore lint/a11y/useMediaCaption: people upload their own recordings.
    <video
      src={address.url}
      aria-label={title}
      controls
      preload="metadata"
      className="max-h-[70vh] min-h-24 w-full rounded-lg bg-black"
    />
  )
}

export function AudioPlayer({ attributes, address }: PlayerProps) {
  const title = readFilled(attributes.name) ?? 'Audio'
  if (address.error && !address.url) return <MediaFailure what="recording" />
  return (
    <div className="rounded-lg border bg-card px-3 py-2">
      <div className="mb-1.5 truncate font-medium" title={title}>
        {title}
      </div>
      {/* biome-ignore lint/a11y/useMediaCaption: people upload their own recordings. */}
      <audio
        src={address.url}
        aria-label={title}
        controls
        preload="metadata"
        className="h-9 w-full"
      />
    </div>
  )
}
