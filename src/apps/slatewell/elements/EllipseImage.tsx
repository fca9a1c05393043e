import { Picture } from '#core/stage/picture/Picture.tsx'
import { readFilled, readNumber, readOneOf } from '#lib/read.ts'

export const imageFits = ['cover', 'contain', 'fill'] as const

/** How a picture lies in an ellipse: what of it is in the middle, how large, and how it is turned. */
export function imageLook(content: Record<string, unknown>) {
  return {
    fit: readOneOf(content.imageFit, imageFits, 'cover'),
    posX: readNumber(content.imagePosX, 50),
    posY: readNumber(content.imagePosY, 50),
    scale: readNumber(content.imageScale, 1),
    rotation: readNumber(content.imageRotation, 0),
    isFlippedX: content.imageFlipX === true,
    isFlippedY: content.imageFlipY === true,
  }
}

interface EllipseImageProps {
  content: Record<string, unknown>
  /** As wide as the outline, which stays around it. */
  inset: number
}

/** The picture within an ellipse. */
export function EllipseImage({ content, inset }: EllipseImageProps) {
  const src = readFilled(content.imageUrl)
  if (!src) return null
  const { fit, posX, posY, scale, rotation, isFlippedX, isFlippedY } = imageLook(content)
  return (
    <span className="pointer-events-none absolute overflow-hidden rounded-[50%]" style={{ inset }}>
      <Picture
        src={src}
        className="size-full"
        style={{
          objectFit: fit,
          objectPosition: `${posX}% ${posY}%`,
          transform: `scale(${scale * (isFlippedX ? -1 : 1)}, ${scale * (isFlippedY ? -1 : 1)}) rotate(${rotation}deg)`,
        }}
      />
    </span>
  )
}
