/*
 * Frames an outside page in the element's own border; a stored `embedUrl` wins over the address
 * worked out from `url`, while the link keeps `url` itself, since the framed address may differ
 * from it.
 */
import { OutsideFrame } from '#core/stage/OutsideFrame.tsx'
import { readText } from '#lib/read.ts'
import type { DrawnProps } from '../elementKind.ts'
import { lookOf } from '../look.ts'
import { toEmbedUrl } from './toEmbedUrl.ts'

/** A page from outside, on the board. */
export function Embed({ element }: DrawnProps) {
  const look = lookOf(element)
  const url = readText(element.content.url, '')
  return (
    <div
      className="size-full overflow-hidden"
      style={{ borderRadius: look.borderRadius, border: `1px solid ${look.stroke}` }}
    >
      <OutsideFrame
        address={readText(element.content.embedUrl, '') || toEmbedUrl(url)}
        link={url}
      />
    </div>
  )
}
