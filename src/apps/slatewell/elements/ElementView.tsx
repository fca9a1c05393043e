import './motion.css'
import { memo } from 'react'
import type { BoardElement } from '../records/elements.ts'
import { kinds } from './kinds.ts'
import { lookOf } from './look.ts'

/**
 * An element as it looks everywhere: on the canvas, as a slide, by link and in a picture. It fills the box that it is
 * given, from its values alone.
 */
export const ElementView = memo(function ElementView({ element }: { element: BoardElement }) {
  const Draw = kinds.get(element.type)?.draw
  const { opacity, flipX, flipY, animation } = lookOf(element)
  if (!Draw) return null
  return (
    <div
      className={`relative size-full ${animation === 'none' ? '' : `slatewell-${animation.replace(/\W/g, '')}`}`}
      style={{
        opacity: opacity === 1 ? undefined : opacity,
        scale: flipX || flipY ? `${flipX ? -1 : 1} ${flipY ? -1 : 1}` : undefined,
      }}
    >
      <Draw element={element} />
    </div>
  )
})
