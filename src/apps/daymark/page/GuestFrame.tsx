/*
 * Frames guest-facing content with the host's logo, two CSS variables for their colours and a
 * footer. While it is mounted, one effect keeps the document title equal to `title`, and another
 * tells the embedding window how tall the page is.
 */
import { type CSSProperties, type ReactNode, useEffect, useRef } from 'react'
import { cn } from '#core/ui/cn.ts'
import type { Branding } from '#lib/booking/guestPage.ts'
import './bookingPage.css'

interface GuestFrameProps {
  title: string
  branding: Branding | null
  children: ReactNode
}

/** The host's own look around whatever their guests do. */
export function GuestFrame({ title, branding, children }: GuestFrameProps) {
  const page = useRef<HTMLDivElement>(null)
  useEffect(() => {
    document.title = title
  }, [title])
  useEffect(() => {
    // At the top level `window.parent` is the window itself, so there is nobody to tell and no
    // observer is made.
    if (!page.current || window.parent === window) return
    // Another website shows this page in a frame, which grows along.
    const told = new ResizeObserver(([entry]) => {
      // Rounded up to whole pixels: a page of 812.4 is told as 813, so the frame is not a fraction
      // too short.
      const height = Math.ceil(entry?.borderBoxSize[0]?.blockSize ?? 0)
      window.parent.postMessage({ type: 'daymark-embed-height', height }, '*')
    })
    told.observe(page.current)
    return () => told.disconnect()
  }, [])
  // Sets both the variable and the `has-color` class; without a colour, neither is there.
  const color = branding?.primary_color
  return (
    <div
      ref={page}
      style={
        {
          '--host-color': color ?? undefined,
          '--host-text': branding?.text_color ?? undefined,
        } as CSSProperties
      }
      className={cn(
        'booking-page mx-auto flex w-full max-w-4xl flex-col px-5 py-8',
        color && 'has-color',
      )}
    >
      {branding?.logo_url && (
        <img src={branding.logo_url} alt="" className="mx-auto mb-6 max-h-14 max-w-48" />
      )}
      <main className="flex-1">{children}</main>
      <footer className="mt-10 text-center text-muted-foreground text-sm">
        {branding?.footer_text && <p>{branding.footer_text}</p>}
        {!branding?.hide_powered_by && <p className="mt-1 text-xs">Powered by Daymark</p>}
      </footer>
    </div>
  )
}
