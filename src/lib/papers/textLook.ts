import { type Letter, type Line, type Look, millimetresPerPoint } from './setText.ts'

/** How a block's text is set, with the space around it in millimetres. */
export interface TextLook extends Partial<Look> {
  size: number
  /** From one line to the next, for a size of 1. */
  leading: number
  before: number
  after: number
}

export const headings: Record<1 | 2 | 3, TextLook> = {
  1: { size: 17, leading: 1.25, before: 0, after: 5, bold: true },
  2: { size: 12, leading: 1.3, before: 5, after: 1.8, bold: true },
  3: { size: 10.5, leading: 1.35, before: 3.5, after: 1.2, bold: true },
}
export const body: TextLook = { size: 10.5, leading: 1.45, before: 0, after: 2.8 }
export const small: TextLook = { ...body, size: 8.5 }
export const quote: TextLook = { ...body, italic: true }
/** Between the items of a list. */
export const tight = 1.2

export const lineHeight = ({ size, leading }: TextLook): number =>
  size * leading * millimetresPerPoint

/** From a line's top to the foot of its letters. */
export const baselineOf = (look: TextLook): number =>
  (lineHeight(look) + look.size * 0.7 * millimetresPerPoint) / 2

/** The height of a line whose letters or fields may be larger than the text's own. */
export function heightOfLine({ letters }: Line, usual: number, size: number): number {
  const heightOf = ({ run }: Letter) =>
    run.field ? run.field.height + 1 : run.size ? (usual * run.size) / size : 0
  return letters.reduce((most, letter) => Math.max(most, heightOf(letter)), usual)
}
