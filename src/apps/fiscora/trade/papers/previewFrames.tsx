import { useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { useWidth } from '#core/ui/useWidth.ts'

/** An A4 page at 96 pixels to the inch. */
const page = { width: 794, height: 1123 }

interface PageFrameProps {
  title: string
  html: string
  /** How wide the page stands before its room is measured; without it, it waits. */
  widthAtFirst?: number
  isDecoration?: boolean
  className?: string
}

/** A written page, as wide as its room. Nothing in it runs, and nobody can press or choose anything there. */
function PageFrame({ title, html, widthAtFirst = 0, isDecoration, className }: PageFrameProps) {
  const [room, setRoom] = useState<HTMLDivElement | null>(null)
  const scale = (useWidth(room) || widthAtFirst) / page.width
  return (
    <div
      ref={setRoom}
      aria-hidden={isDecoration}
      className={cn('pointer-events-none relative w-full select-none overflow-hidden', className)}
      style={{ aspectRatio: `${page.width} / ${page.height}` }}
    >
      {scale > 0 && (
        <iframe
          title={title}
          srcDoc={html}
          sandbox=""
          tabIndex={-1}
          className="absolute top-0 left-0 origin-top-left border-0 bg-white"
          // Paper is white in both themes.
          style={{ ...page, scale, colorScheme: 'light' }}
        />
      )}
    </div>
  )
}

/** A document in small, beside words that say the same. */
export const DocumentThumbnail = ({ title, html }: { title: string; html: string }) => (
  <PageFrame title={title} html={html} isDecoration />
)

/** A document as it will look. */
export const DocumentPreviewFrame = ({ html }: { html: string }) => (
  <PageFrame title="Invoice preview" html={html} widthAtFirst={720} />
)
