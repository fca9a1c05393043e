import { type SyntheticEvent, useMemo, useRef, useState } from 'react'
import { useTheme } from '#core/theme/ThemeProvider.tsx'
import { cn } from '#core/ui/cn.ts'
import { hasOwnColours, mailPage } from './mailPage.ts'

interface MailFrameProps {
  /** Cleaned by `sanitizeEmailHtml`. */
  html: string
  pictures?: Readonly<Record<string, string>>
  hasOutsidePictures?: boolean
  /** Folds the mails below an answer, and says what is there. */
  earlierLabel?: string
  /** What is shown, for people who can't see it. */
  title: string
  /** Writes to an address that somebody pressed in the mail. */
  onWriteTo?: (link: string) => void
  className?: string
}

/**
 * Shows a stranger's mail where nothing in it runs, loads or reaches over its edge. The frame is as high as its page.
 */
export function MailFrame({
  html,
  pictures,
  hasOutsidePictures,
  earlierLabel,
  title,
  onWriteTo,
  className,
}: MailFrameProps) {
  const isDark = useTheme().resolvedTheme === 'dark'
  const page = useMemo(
    () => mailPage(html, { pictures, hasOutsidePictures, earlierLabel, isDark }),
    [html, pictures, hasOutsidePictures, earlierLabel, isDark],
  )
  const isColoured = useMemo(() => hasOwnColours(html), [html])
  const [height, setHeight] = useState(80)
  const watching = useRef<ResizeObserver>(undefined)

  /** The page itself runs nothing, so its size is measured, and its links are followed, from here. */
  function watch({ currentTarget }: SyntheticEvent<HTMLIFrameElement>) {
    const inside = currentTarget.contentDocument
    if (!inside?.body) return
    const measure = () => setHeight(Math.ceil(Math.min(inside.body.scrollHeight + 2, 30_000)))
    watching.current?.disconnect()
    watching.current = new ResizeObserver(measure)
    watching.current.observe(inside.body)
    measure()
    // Whoever follows what people select hears of it as if the mail stood in the page.
    inside.addEventListener('mouseup', () =>
      currentTarget.dispatchEvent(new MouseEvent('mouseup', { bubbles: true })),
    )
    inside.addEventListener('click', (event) => {
      const link = (event.target as Element | null)?.closest?.('a')?.getAttribute('href') ?? ''
      if (!/^\s*mailto:/i.test(link) || !onWriteTo) return
      event.preventDefault()
      onWriteTo(link.trim())
    })
  }

  return (
    <iframe
      title={title}
      // Without scripts, the same origin lets us measure the page and it do nothing.
      sandbox="allow-same-origin allow-popups allow-popups-to-escape-sandbox"
      referrerPolicy="no-referrer"
      srcDoc={page}
      onLoad={watch}
      style={{ height }}
      className={cn('w-full border-0', isColoured && 'rounded-md bg-white', className)}
    />
  )
}
