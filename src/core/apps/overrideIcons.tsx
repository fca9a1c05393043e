import { useLayoutEffect, useRef } from 'react'
import { cn } from '#core/ui/cn.ts'

interface OverrideImageIconProps {
  /** Let through by `imageAddress`. */
  url: string
  className?: string
}

export function OverrideImageIcon({ url, className }: OverrideImageIconProps) {
  return <img src={url} alt="" className={cn('object-contain', className)} />
}

/** Lets the drawing fill its place; a width or height that is written some other way stays. */
function fillPlace(markup: string): string {
  return markup.replace(/^<svg\b[^>]*/i, (tag) => {
    const open = tag.replace(/\s(?:width|height)="[^"]*"/gi, '')
    const missing = ['width', 'height'].filter((side) => !new RegExp(`\\s${side}=`, 'i').test(open))
    return open + missing.map((side) => ` ${side}="100%"`).join('')
  })
}

interface OverrideSvgIconProps {
  /** Cleaned by `sanitizeSvgMarkup`. */
  markup: string
  className?: string
}

/**
 * An uploaded drawing stands in a tree of its own: its style sheet colours nothing else, and the
 * ids of its gradients don't clash with those of the next drawing. It can't reach out of its box.
 */
export function OverrideSvgIcon({ markup, className }: OverrideSvgIconProps) {
  const box = useRef<HTMLSpanElement>(null)
  useLayoutEffect(() => {
    const place = box.current?.shadowRoot ?? box.current?.attachShadow({ mode: 'open' })
    if (place) place.innerHTML = fillPlace(markup)
  }, [markup])
  return (
    <span
      ref={box}
      inert
      className={cn('inline-flex items-center justify-center contain-strict', className)}
    />
  )
}
