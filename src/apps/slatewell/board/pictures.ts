import { withPicture } from '#core/files/openPicture.ts'
import { toast } from '#core/ui/toast.tsx'
import type { Point } from '#lib/shapes/box.ts'
import { uploadBoardImage } from '../records/pictures.ts'
import { type BoardControl, newOfKind } from './boardControl.ts'

const largest = 600

/** As large as it is, but no larger than a part of the screen. */
export function pictureSize({ naturalWidth, naturalHeight }: HTMLImageElement) {
  // A drawing may have no size of its own.
  const [width, height] = [naturalWidth || 300, naturalHeight || 200]
  const scale = Math.min(1, largest / Math.max(width, height))
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** Puts pictures on the board, the first one in the middle of a point. */
export async function addPictures(
  board: BoardControl,
  files: readonly File[],
  at: Point,
): Promise<void> {
  const { id, workspace_id } = board.lists().board
  const added = await Promise.all(
    files.map(async (file, i) => {
      try {
        const size = await withPicture(file, pictureSize)
        const src = await uploadBoardImage(file, id, workspace_id)
        const place = { x: at.x + i * 30, y: at.y + i * 30 }
        return board.create([
          newOfKind('image', place, { ...size, content: { src, alt: file.name } }),
        ])
      } catch (error) {
        console.error('Failed to upload dropped image:', error)
        return []
      }
    }),
  )
  const ids = added.flat()
  board.stage.select(ids)
  if (ids.length) toast.success('Image dropped onto canvas')
  if (ids.length < files.length) toast.error('Failed to upload image')
}
