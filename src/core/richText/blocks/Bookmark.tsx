import { Globe } from 'lucide-react'
import { readFilled } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'

/** A link as a card. Nothing of the page that it leads to is loaded. */
export function Bookmark({ attributes }: { attributes: Record<string, unknown> }) {
  const address = safeLink(attributes.url)
  if (!address) return null
  const place = address.replace(/^(https?:\/\/(www\.)?|mailto:)/, '').replace(/\/$/, '')
  const description = readFilled(attributes.description)
  return (
    <a
      href={address}
      target="_blank"
      rel="noopener noreferrer nofollow"
      className="flex items-start gap-2.5 rounded-lg border bg-card px-3 py-2.5 text-foreground! no-underline! hover:bg-muted"
    >
      <Globe aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-medium">{readFilled(attributes.title) ?? place}</span>
        {description && (
          <span className="line-clamp-2 block text-muted-foreground">{description}</span>
        )}
        {readFilled(attributes.title) && (
          <span className="block truncate text-muted-foreground text-xs">{place}</span>
        )}
      </span>
    </a>
  )
}
