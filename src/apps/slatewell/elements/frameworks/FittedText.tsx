import type { SVGProps } from 'react'

/** About as wide as a text is, in the height of its letters. */
const widthOf = (text: string) =>
  [...text].reduce((sum, sign) => sum + (sign > '\u2e7f' ? 1 : 0.54), 0)

function cut(text: string, width: number): string {
  if (widthOf(text) <= width) return text
  const signs = [...text]
  while (signs.length > 1 && widthOf(signs.join('')) + 0.8 > width) signs.pop()
  return `${signs.join('').trimEnd()}…`
}

/** A text in as many lines as there is room for, and what is too long for them cut off. */
export function fittedLines(text: string, width: number, most: number): string[] {
  const lines: string[] = []
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const longer = `${lines.at(-1)} ${word}`
    if (lines.length === most || (lines.length > 0 && widthOf(longer) <= width)) {
      lines[lines.length - 1] = longer
    } else lines.push(word)
  }
  return lines.map((line) => cut(line, width))
}

interface FittedTextProps extends Omit<SVGProps<SVGTextElement>, 'width'> {
  text: string
  x: number
  /** The middle of all lines. */
  y: number
  width: number
  fontSize: number
  most?: number
}

/** A text within a drawing, which doesn't run over what stands beside it. */
export function FittedText({ text, x, y, width, fontSize, most = 1, ...look }: FittedTextProps) {
  const lines = fittedLines(text, width / fontSize, most)
  return lines.map((line, i) => (
    <text
      // biome-ignore lint/suspicious/noArrayIndexKey: lines of one text
      key={i}
      x={x}
      y={y + (0.35 + 1.15 * (i - (lines.length - 1) / 2)) * fontSize}
      fontSize={fontSize}
      {...look}
    >
      {line}
    </text>
  ))
}
