import { drawPdf, type Sheets } from '#lib/papers/drawPdf.ts'
import { readPicture } from '#lib/papers/picture.ts'
import { faceOf } from '#lib/signing/fieldFonts.ts'
import { fieldText } from '#lib/signing/fieldText.ts'
import { isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { type Place, placeOn, type Size, textSizeOn } from '#lib/signing/places.ts'

export interface FilledField extends Place {
  field_type: string
  page_number: number
  font_size: number
  font_family: string | null
  value: string | null
}

const millimetres = 25.4 / 72
const smallest = 5

/** Writes the values of a page's fields on an empty sheet of the same size, to be laid over the page. */
export const drawFields = (page: Size, fields: readonly FilledField[]) =>
  drawPdf(
    {
      title: 'Values',
      size: [page.width * millimetres, page.height * millimetres],
      face: 'sans',
    },
    (sheets) => {
      for (const field of fields) drawField(sheets, page, field)
    },
  )

function drawField(sheets: Sheets, page: Size, field: FilledField) {
  const { x, y, width, height } = inMillimetres(placeOn(page, field))
  if (isSignedByHand(field.field_type)) {
    const picture = readPicture(field.value ?? '')
    // As large as the field allows, standing on its lower edge.
    const scale = Math.min(width / picture.width, height / picture.height)
    const shown = { width: picture.width * scale, height: picture.height * scale }
    sheets.picture(field.value ?? '', x, y + height - shown.height, shown.width, shown.height)
    return
  }
  const face = faceOf(field.font_family)
  if (field.field_type === 'checkbox') {
    const size = Math.min(width, height) / millimetres
    const style = { size, face, bold: true, align: 'center' } as const
    sheets.text('X', x + width / 2, y + height / 2 + size * millimetres * 0.36, style)
    return
  }

  const text = fieldText(field)
  const isLong = field.field_type === 'textarea'
  // A text that is too long for its field goes on below, and is written smaller rather than over its neighbours.
  let size = textSizeOn(page, field.font_size)
  const lay = () => {
    const style = { size, face } as const
    const lines = sheets.setLines(isLong ? text : text.replace(/\s+/g, ' '), width, style)
    return { style, lines, line: size * millimetres * 1.25 }
  }
  let laid = lay()
  while (
    size > smallest &&
    (isLong || laid.lines.length > 1) &&
    laid.lines.length * laid.line > height
  ) {
    size = Math.max(smallest, size * 0.92)
    laid = lay()
  }
  const { style, lines, line } = laid
  const top = isLong ? y : y + (height - lines.length * line) / 2
  lines.forEach((words, i) => {
    sheets.drawLine(words, x, top + line * (i + 0.78), width, 'start', style)
  })
}

const inMillimetres = ({ x, y, width, height }: Place): Place => ({
  x: x * millimetres,
  y: y * millimetres,
  width: width * millimetres,
  height: height * millimetres,
})
