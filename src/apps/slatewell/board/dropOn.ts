/*
 * Sorts a drop by the data it carries: a template is looked for first, then a shape of the
 * library, then image files. The first format with text in it settles the matter, even if that
 * text proves unreadable.
 */
import { toast } from '#core/ui/toast.tsx'
import { isObject, readText } from '#lib/read.ts'
import type { Point } from '#lib/shapes/box.ts'
import { noteRecent } from '../library/libraryStore.ts'
import { shapeFormat } from '../library/shapeDefinition.ts'
import { placeTemplate } from '../templates/placeTemplate.ts'
import { templateFormat } from '../templates/templates.ts'
import type { BoardControl } from './boardControl.ts'
import { readElement } from './clipboard.ts'
import { addPictures } from './pictures.ts'

const read = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

/** Takes what is dropped: a template, a shape of the library, or pictures. */
export function dropOn(board: BoardControl, data: DataTransfer, at: Point): void {
  const template = data.getData(templateFormat)
  if (template) {
    placeTemplate(board, read(template), at)
    return
  }
  const text = data.getData(shapeFormat)
  if (text) {
    const shape = read(text)
    const element = readElement(shape)
    // Text that isn't JSON comes out of the parser as undefined, and the drop ends here with
    // nothing added.
    if (!element || !isObject(shape)) return
    const { width, height } = element
    // The drop point becomes the middle: a shape of 100 by 60 dropped at (300, 200) starts at
    // (250, 170).
    board.create([{ ...element, id: undefined, x: at.x - width / 2, y: at.y - height / 2 }])
    noteRecent(shape as unknown as Parameters<typeof noteRecent>[0])
    toast.success(`Added ${readText(shape.label, element.type)}`)
    return
  }
  const pictures = [...data.files].filter(({ type }) => type.startsWith('image/'))
  if (pictures.length) void addPictures(board, pictures, at)
}
