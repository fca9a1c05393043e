import { AudioLines, Film, Map as MapIcon, Video } from 'lucide-react'
import { createContext, useContext } from 'react'
import { frameAddress, OutsideFrame } from '#core/stage/OutsideFrame.tsx'
import { readNumber, readText } from '#lib/read.ts'
import type { SlideElement } from '../model/slide.ts'
import { type EmbedInfo, resolveEmbed } from './embeds.ts'

/**
 * Whether films and pages run, or only show what they are: while a slide is made, in pictures and in miniature. In a hall,
 * sounds begin by themselves where they are told to.
 */
export const PlayingContext = createContext<boolean | 'hall'>(false)

const providers: Record<EmbedInfo['provider'], string> = {
  youtube: 'YouTube',
  vimeo: 'Vimeo',
  loom: 'Loom',
  figma: 'Figma',
  'google-maps': 'Google Maps',
  embed: 'Embed',
}

export function VideoDrawing({ element: { content, style } }: { element: SlideElement }) {
  const isPlaying = useContext(PlayingContext)
  const url = readText(content.url, '')
  const found = resolveEmbed(url, content)
  const borderRadius = readNumber(style.borderRadius, 0)
  if (!found) {
    return (
      <span
        className="flex size-full flex-col items-center justify-center gap-3 bg-slate-100 text-slate-500 text-xl"
        style={{ borderRadius }}
      >
        <Video aria-hidden className="size-10" />
        Paste a video or embed URL
      </span>
    )
  }
  if (isPlaying) {
    return (
      <span className="block size-full overflow-hidden" style={{ borderRadius }}>
        <OutsideFrame address={found.embedUrl} link={url} />
      </span>
    )
  }
  const Sign = found.icon === 'map' ? MapIcon : found.icon ? Film : Video
  return (
    <span
      className="flex size-full flex-col items-center justify-center gap-3 bg-black/80 text-2xl text-white"
      style={{ borderRadius }}
    >
      <Sign aria-hidden className="size-12" />
      {providers[found.provider]}
    </span>
  )
}

export function AudioDrawing({ element: { content, style } }: { element: SlideElement }) {
  const isPlaying = useContext(PlayingContext)
  const url = frameAddress(readText(content.url, ''))
  return (
    <span
      className="flex size-full items-center justify-center gap-4 bg-slate-100 p-4 text-slate-600 text-xl"
      style={{ borderRadius: readNumber(style.borderRadius, 0) }}
    >
      <AudioLines aria-hidden className="size-10 shrink-0" />
      {isPlaying && url ? (
        // biome-ignore lint/a11y/useMediaCaption: whoever puts a sound on a slide has no captions for it
        <audio
          controls
          data-stage-own
          src={url}
          // Its owner learns who listens, and nobody who only looks.
          preload="none"
          loop={content.loop === true}
          autoPlay={isPlaying === 'hall' && content.autoplay === true}
          ref={(audio) => {
            if (audio) audio.volume = Math.min(1, Math.max(0, readNumber(content.volume, 0.8)))
          }}
          className="w-full max-w-2xl"
        />
      ) : (
        <span className="truncate">{url ? new URL(url).hostname : 'Paste an audio URL'}</span>
      )}
    </span>
  )
}
