import { type ReactNode, useState } from 'react'
import { useHeight, useWidth } from '#core/ui/useWidth.ts'
import { slideHeight, slideWidth } from '../model/slide.ts'

/** Something as large as a slide, in the middle of its screen and as large there as it can be. */
export function FittedSlide({
  children,
  className = 'relative',
}: {
  children: ReactNode
  className?: string
}) {
  const [box, setBox] = useState<HTMLDivElement | null>(null)
  const scale = Math.min(useWidth(box) / slideWidth, useHeight(box) / slideHeight)
  return (
    <div ref={setBox} className={`size-full ${className}`}>
      <div
        className="slide absolute top-1/2 left-1/2 overflow-hidden"
        style={{
          width: slideWidth,
          height: slideHeight,
          transform: `translate(-50%, -50%) scale(${scale || 0.001})`,
        }}
      >
        {children}
      </div>
    </div>
  )
}
