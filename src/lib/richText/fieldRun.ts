import type { Run } from '#lib/papers/paper.ts'
import { type RichNode, textAttribute } from './document.ts'

/** Room for what goes into each kind of signing field, in millimetres. */
const sizes: Record<string, [width: number, height: number]> = {
  signature: [58, 15],
  initials: [24, 11],
  stamp: [36, 22],
  checkbox: [6, 6],
  radio: [6, 6],
  textarea: [90, 18],
  date: [32, 8],
  date_signed: [32, 8],
}

/** A signing field as it stands in a line on paper. */
export function fieldRun(node: RichNode): Run {
  const type = textAttribute(node, 'fieldType') ?? 'text'
  const [width, height] = sizes[type] ?? [48, 8]
  return {
    // A box to tick has no room for a label.
    text: width < 10 ? '' : (textAttribute(node, 'label') ?? type),
    field: {
      id: textAttribute(node, 'fieldId') ?? '',
      width,
      height,
      colour: textAttribute(node, 'recipientColor'),
    },
  }
}
