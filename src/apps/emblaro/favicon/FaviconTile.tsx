/*
 * Draws a favicon design as an HTML box of a given pixel width, with the mark if there is one and
 * the letters otherwise. The corner and the letter scale come from the same functions that the PNG
 * export in exportFavicons uses.
 */
import { svgAddress } from '#core/files/svgAddress.ts'
import { cornerOf, type FaviconDesign, letterScale, ogRatio } from './faviconSizes.ts'

interface FaviconTileProps {
  design: FaviconDesign
  size: number
  /**
   * Makes the box wide instead of square: a size of 1200 gets a height of 630.
   */
  og?: boolean
}

export function FaviconTile({ design, size, og = false }: FaviconTileProps) {
  const { letters, textColor, hasBackground, backgroundColor, shape, mark } = design
  return (
    <div
      className="grid shrink-0 select-none place-items-center overflow-hidden font-bold"
      style={{
        width: size,
        height: og ? size * ogRatio : size,
        borderRadius: `${cornerOf(shape)}%`,
        background: hasBackground ? backgroundColor : 'transparent',
        border: hasBackground ? undefined : '1px dashed rgba(255,255,255,0.1)',
        color: textColor,
        fontSize: size * (og ? 0.3 : 0.5) * letterScale(letters),
        lineHeight: 1,
      }}
    >
      {mark ? <img src={svgAddress(mark)} alt="" style={{ width: og ? '30%' : '70%' }} /> : letters}
    </div>
  )
}
