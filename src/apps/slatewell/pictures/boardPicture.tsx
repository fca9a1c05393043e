/*
 * Turns a board, or a part of it, into an SVG or PNG for a download, the clipboard or a stored
 * thumbnail. All of these meet in boardSvg, which draws the elements away from the page and gives
 * the SVG as text; svgToPng makes the PNGs from that text. drawnOf gathers what the drawing needs
 * from the board's lists. With no elements the exports, copies and thumbnail end quietly, without
 * a file or a message.
 */
import { saveFile } from '#core/files/saveFile.ts'
import { leaveOut } from '#core/live/offerUndo.ts'
import { drawAway, svgToPng } from '#core/stage/picture/drawAway.tsx'
import { useMemberPicture } from '#core/stage/picture/pictureStore.ts'
import { toast } from '#core/ui/toast.tsx'
import { type Box, boundsOf, grown, isWithin, meets, middleOf } from '#lib/shapes/box.ts'
import type { BoardControl } from '../board/boardControl.ts'
import type { BoardElement } from '../records/elements.ts'
import { uploadThumbnail } from '../records/pictures.ts'
import { BoardDrawing, type Drawn } from './BoardDrawing.tsx'

/** What belongs to a frame: all that has its middle in it. */
export const elementsIn = (
  frame: BoardElement,
  elements: readonly BoardElement[],
): BoardElement[] =>
  elements.filter((element) => element.id !== frame.id && isWithin(frame, middleOf(element)))

/** A board, or a part of it, as a plain SVG. */
export function boardSvg(drawn: Drawn, box?: Box, background?: string): Promise<string> {
  // A given box is used as it is; the margin is added only to bounds worked out here. The box of 1
  // by 1 stands in when there are no elements to measure.
  const bounds = box ?? grown(boundsOf(drawn.elements) ?? { x: 0, y: 0, width: 1, height: 1 }, 40)
  // Elements outside the box are dropped before drawing. The connectors go along in full, and
  // BoardDrawing passes over those that have lost an end.
  const shown = box ? drawn.elements.filter((element) => meets(element, box)) : drawn.elements
  return drawAway(
    <BoardDrawing {...drawn} elements={shown} usePicture={useMemberPicture} />,
    bounds,
    background,
  )
}

/**
 * The elements can be narrowed by the caller, but the connectors are those of the whole board in
 * either case.
 */
const drawnOf = (board: BoardControl, elements = board.lists().elements): Drawn => {
  const { connectors, board: row } = board.lists()
  return { elements, connectors, isSketchy: row.is_sketchy }
}

export const downloadSvg = (svg: string, fileName = 'board-export.svg'): void =>
  saveFile(fileName, new Blob([svg], { type: 'image/svg+xml' }))

export async function exportBoardSvg(board: BoardControl): Promise<void> {
  if (board.lists().elements.length) downloadSvg(await boardSvg(drawnOf(board)))
}

/** A PNG of each frame, or of the whole board where there are none. */
export async function exportBoardImages(board: BoardControl): Promise<void> {
  const { elements } = board.lists()
  if (!elements.length) return
  const frames = elements.filter(({ type }) => type === 'frame')
  const drawn = drawnOf(board)
  if (!frames.length) {
    saveFile('board-export.png', await svgToPng(await boardSvg(drawn, undefined, '#ffffff')))
    toast.success('Board exported as a PNG image')
    return
  }
  let count = 0
  for (const frame of frames) {
    // Caught for each frame, so that one failure doesn't cost the others.
    try {
      const file = await svgToPng(await boardSvg(drawn, grown(frame, 20), '#ffffff'))
      // Raised only once the PNG exists, so the names have no gaps: if the second of three frames
      // fails, the files are slide-1 and slide-2.
      count += 1
      saveFile(`slide-${count}.png`, file)
    } catch (error) {
      console.error('A frame could not be drawn:', error)
    }
  }
  // No picture at all is an error for the caller. If only some failed, the export counts as done
  // and a second message tells how many are lacking.
  if (!count) throw new Error('None of the frames could be drawn.')
  toast.success(`Exported ${count} slides`)
  if (count < frames.length) toast.error(`${frames.length - count} frames could not be drawn`)
}

export async function copyBoardAsSvg(
  board: BoardControl,
  elements: readonly BoardElement[],
): Promise<void> {
  if (!elements.length) return
  await navigator.clipboard.writeText(await boardSvg(drawnOf(board, elements)))
  toast.success('Copied as SVG')
}

export async function copyBoardAsPng(
  board: BoardControl,
  elements: readonly BoardElement[],
): Promise<void> {
  if (!elements.length) return
  // The clipboard has to be asked while the press still counts.
  const file = boardSvg(drawnOf(board, elements), undefined, '#ffffff').then(svgToPng)
  // The file is still a promise here, which ClipboardItem accepts. Awaiting it first would put the
  // whole drawing between the press and this call.
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': file })])
  toast.success('Copied as an image')
}

/**
 * In pixels. A narrower picture keeps its own width and isn't enlarged.
 */
const widest = 800

/** Keeps a small picture of the board for lists. */
export async function captureBoardThumbnail(board: BoardControl, announce = true): Promise<void> {
  const { elements, board: row, canEdit, changeBoard } = board.lists()
  // The thumbnail ends in a change to the board's record, so it is left to people who can edit.
  if (!canEdit || !elements.length) return
  try {
    // Of thousands, those that are seen from afar are enough.
    const some =
      elements.length > 1500
        ? elements.toSorted((a, b) => b.width * b.height - a.width * a.height).slice(0, 1500)
        : elements
    // Sorting by area has lost the stacking order. Filtering the board's own list by these ids
    // restores it, so that overlaps look as they do on the board.
    const ids = new Set(some.map(({ id }) => id))
    const drawn = drawnOf(
      board,
      elements.filter(({ id }) => ids.has(id)),
    )
    const png = await svgToPng(await boardSvg(drawn, undefined, '#ffffff'), 1)
    const picture = await createImageBitmap(png)
    const width = Math.min(widest, picture.width)
    const canvas = document.createElement('canvas')
    canvas.width = width
    // Keeps the proportions: 1600 by 900 becomes 800 by 450. A very wide and flat picture could
    // round to 0, hence at least one row.
    canvas.height = Math.max(1, Math.round((picture.height / picture.width) * width))
    canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
    const file = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.85))
    // toBlob reports failure by passing null, not by throwing; this sends it to the same catch as
    // the other steps.
    if (!file) throw new Error('toBlob failed')
    // Has to finish before the board is changed, as its result is what the record then holds.
    const thumbnail = await uploadThumbnail(file, row.id, row.workspace_id, row.thumbnail)
    // No step of undo: the picture before is gone.
    leaveOut(() => changeBoard({ thumbnail }))
    if (announce) toast.success('Board snapshot saved', { duration: 2000 })
  } catch (error) {
    // Logged without a message on the screen, even with announce, and the caller's promise still
    // resolves.
    console.error('Thumbnail capture failed:', error)
  }
}
