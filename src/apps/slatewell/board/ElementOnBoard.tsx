import { ExternalLink, Lock } from 'lucide-react'
import { readText } from '#lib/read.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { ElementView } from '../elements/ElementView.tsx'
import type { BoardElement } from '../records/elements.ts'

/** An element with the signs that it wears on a board, and in no picture: that it is locked, and where it leads. */
export function ElementOnBoard({ element }: { element: BoardElement }) {
  const link = safeLink(readText(element.content.link, ''))
  const sign = 'absolute -top-2 z-10 grid size-4.5 place-items-center rounded-full border'
  return (
    <>
      <ElementView element={element} />
      {element.is_locked && (
        <span
          role="img"
          aria-label="Locked"
          className={`${sign} pointer-events-none -left-2 bg-muted text-muted-foreground opacity-60`}
        >
          <Lock aria-hidden className="size-2.5" />
        </span>
      )}
      {link && (
        <a
          href={link}
          target="_blank"
          rel="noopener noreferrer"
          title={link}
          aria-label={`Open ${link}`}
          className={`${sign} -right-2 bg-popover text-primary`}
        >
          <ExternalLink aria-hidden className="size-2.5" />
        </a>
      )}
    </>
  )
}
