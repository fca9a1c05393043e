import { type Ref, useEffect } from 'react'
import { useAnnounce } from '#core/ui/LiveRegionAnnouncer.tsx'

interface FrameTitleProps {
  title: string
  /** False where the screen has a heading of its own. */
  isShown: boolean
  /** Where such a heading may stand. */
  placeRef: Ref<HTMLDivElement>
}

/** The name of the view in front, also told to those who don't see the page change. */
export function FrameTitle({ title, isShown, placeRef }: FrameTitleProps) {
  const announce = useAnnounce()
  useEffect(() => announce?.(`Navigated to ${title}`), [announce, title])
  if (!isShown) return <div ref={placeRef} className="min-w-0" />
  return <h1 className="truncate font-semibold">{title}</h1>
}
