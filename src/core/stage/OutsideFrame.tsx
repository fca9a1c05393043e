import { ExternalLink, Play } from 'lucide-react'
import { useState } from 'react'
import { pageSettings } from '#core/data/pageSettings.ts'
import { isOwnPage } from '#lib/ownPages.ts'

/**
 * The address of a page from outside that may be shown in a frame. One of our own would act there in the name of whoever
 * looks, and a page without https can be changed on its way.
 */
export function frameAddress(address: string): string | undefined {
  const url = URL.parse(address)
  if (url?.protocol !== 'https:') return undefined
  const { publicUrl, url: backend } = pageSettings()
  return isOwnPage(url.href, [location.origin, publicUrl, backend]) ? undefined : url.href
}

interface OutsideFrameProps {
  address: string
  /** Where the page itself is, for whoever wants to open it. */
  link?: string
  className?: string
}

/** A page from outside. It learns who looks, so it is fetched only once somebody wants it. */
export function OutsideFrame({ address, link = address, className = '' }: OutsideFrameProps) {
  const [shown, setShown] = useState<string>()
  const safe = frameAddress(address)
  const host = URL.parse(link)?.hostname.replace(/^www\./, '') ?? link
  if (safe && shown === safe) {
    return (
      <iframe
        src={safe}
        title={host}
        data-stage-own
        allow="accelerometer; autoplay; clipboard-write; encrypted-media; fullscreen; gyroscope; picture-in-picture"
        // Some services refuse pages that don't say where they are.
        referrerPolicy="strict-origin-when-cross-origin"
        sandbox="allow-scripts allow-same-origin allow-presentation allow-popups allow-forms"
        className={`size-full border-0 ${className}`}
      />
    )
  }
  return (
    <div
      className={`flex size-full flex-col items-center justify-center gap-3 bg-muted p-3 text-center ${className}`}
    >
      {safe ? (
        <button
          type="button"
          aria-label={`Load ${host}`}
          onClick={() => setShown(safe)}
          className="grid size-12 place-items-center rounded-full bg-primary-fill text-white"
        >
          <Play aria-hidden className="size-5 translate-x-px" />
        </button>
      ) : (
        <span className="text-muted-foreground">This page can’t be shown here.</span>
      )}
      {/^https?:/.test(link) && (
        <a
          href={link}
          target="_blank"
          rel="noopener noreferrer"
          className="flex max-w-full items-center gap-1 text-muted-foreground text-xs hover:text-foreground"
        >
          <span className="truncate">{host}</span>
          <ExternalLink aria-hidden className="size-3 shrink-0" />
        </a>
      )}
    </div>
  )
}
