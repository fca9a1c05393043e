/*
 * Draws a picture at its natural size onto a new canvas and lays a text or logo over it, once or
 * in tiles. Both kinds of mark are prepared as the same small set of measures and drawing
 * functions, so the main function decides just between tiles and a single place. The pen's state
 * is shared, which makes the order of the steps matter.
 */
import { openPicture } from '#core/files/openPicture.ts'
import { toast } from '#core/ui/toast.tsx'
import { type MarkPosition, tilesOver, watermarkAnchor } from './placeMark.ts'

export interface WatermarkSettings {
  baseImage: string | undefined
  mode: 'text' | 'image'
  text: string
  textColor: string
  /** Percent of a tenth of the picture's width. */
  textSize: number
  watermarkImage: string | undefined
  /** Percent of the picture's width. */
  imageWidth: number
  opacity: number
  angle: number
  tiled: boolean
  position: MarkPosition
}

const radians = (degrees: number) => (degrees * Math.PI) / 180

/** The picture with its mark; nothing where a picture can't be read. */
export async function applyWatermark(
  settings: WatermarkSettings,
): Promise<HTMLCanvasElement | undefined> {
  const { baseImage, mode, opacity, angle, tiled } = settings
  if (!baseImage) {
    toast.error('Upload a base image first')
    return undefined
  }
  const canvas = document.createElement('canvas')
  const pen = canvas.getContext('2d')
  if (!pen) return undefined
  try {
    const base = await openPicture(baseImage, 'anonymous')
    // Sizing a canvas clears it and resets its pen, so this comes before any drawing.
    canvas.width = base.naturalWidth
    canvas.height = base.naturalHeight
    pen.drawImage(base, 0, 0)
    // Set after the picture is drawn, so that the mark alone is faint: 50 gives 0.5.
    pen.globalAlpha = opacity / 100
    const mark = mode === 'text' ? writeText(pen, settings) : await drawLogo(pen, settings)
    // Without a logo the picture is returned unmarked.
    if (!mark) return canvas

    const { width, height } = canvas
    if (tiled) {
      // Turns the axes once for all tiles, about the top left corner.
      pen.rotate(radians(angle))
      for (const place of tilesOver({ width, height, angle, ...mark.steps })) {
        mark.tile(place.x, place.y)
      }
    } else {
      mark.place(watermarkAnchor(settings.position, width, height, mark.height))
    }
    return canvas
  } catch {
    return undefined
  }
}

/**
 * The tile function expects axes already turned. The place function moves and turns the pen
 * itself, so it suits one call per canvas.
 */
interface Mark {
  height: number
  steps: { stepX: number; stepY: number }
  tile: (x: number, y: number) => void
  place: (anchor: { x: number; y: number }) => void
}

const sideOf = (position: MarkPosition) =>
  position.endsWith('left') ? 'left' : position.endsWith('right') ? 'right' : 'center'

function writeText(
  pen: CanvasRenderingContext2D,
  { text, textColor, textSize, angle, position }: WatermarkSettings,
): Mark {
  // On a small picture it would be nothing, and its tiles without end.
  const size = Math.max(1, Math.round((textSize / 100) * pen.canvas.width * 0.1))
  // Must be set before the text is measured below. A size of 60 on a picture 2000 wide gives
  // 120px, and rows 360 apart.
  pen.font = `bold ${size}px sans-serif`
  pen.fillStyle = textColor
  return {
    height: size,
    steps: { stepX: pen.measureText(text).width + 2 * size, stepY: 3 * size },
    tile: (x, y) => pen.fillText(text, x, y),
    place: ({ x, y }) => {
      // Lets the text end at a right-hand anchor and start at a left-hand one; it also turns about
      // that point.
      pen.textAlign = sideOf(position)
      pen.translate(x, y)
      pen.rotate(radians(angle))
      pen.fillText(text, 0, 0)
    },
  }
}

async function drawLogo(
  pen: CanvasRenderingContext2D,
  { watermarkImage, imageWidth, angle, position }: WatermarkSettings,
): Promise<Mark | undefined> {
  if (!watermarkImage) return undefined
  const logo = await openPicture(watermarkImage, 'anonymous')
  const width = Math.max(1, (imageWidth / 100) * pen.canvas.width)
  // Keeps the proportions: at 400 wide, a logo of 300 by 150 is 200 high. One that reports no size
  // counts as square.
  const height = Math.max(1, (width * (logo.naturalHeight || 1)) / (logo.naturalWidth || 1))
  return {
    height,
    steps: { stepX: 1.5 * width, stepY: 1.5 * height },
    tile: (x, y) => pen.drawImage(logo, x, y, width, height),
    place: ({ x, y }) => {
      // The anchor is the logo's left edge, middle or right edge: with x at 1980 and a width of
      // 400, a right-hand logo starts at 1580.
      const left = x - { left: 0, center: width / 2, right: width }[sideOf(position)]
      // Moves to the logo's centre, so that it turns about itself; y is its lower edge before
      // turning.
      pen.translate(left + width / 2, y - height / 2)
      pen.rotate(radians(angle))
      pen.drawImage(logo, -width / 2, -height / 2, width, height)
    },
  }
}
