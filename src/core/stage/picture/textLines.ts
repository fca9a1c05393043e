export interface TextLine {
  text: string
  left: number
  right: number
  top: number
}

/** As far as a text can be cut where a line ends: at blanks, and between the signs of scripts that have none. */
const pieces =
  /\s+|[\u2E80-\u9FFF\uAC00-\uD7AF\uF900-\uFAFF\uFF00-\uFFEF]|[^\s\u2E80-\u9FFF\uAC00-\uD7AF\uF900-\uFAFF\uFF00-\uFFEF]+/gu

/** The lines into which the page has broken a text, each with its place. */
export function textLines(node: Text): TextLine[] {
  const range = document.createRange()
  range.selectNodeContents(node)
  const rects = [...range.getClientRects()].filter(({ width, height }) => width > 0 && height > 0)
  const [first] = rects
  if (!first) return []
  if (rects.every(({ top }) => Math.abs(top - first.top) < 2)) {
    const left = Math.min(...rects.map((rect) => rect.left))
    const right = Math.max(...rects.map((rect) => rect.right))
    return [{ text: node.data, left, right, top: first.top }]
  }
  const lines: TextLine[] = []
  const put = (from: number, to: number) => {
    range.setStart(node, from)
    range.setEnd(node, to)
    const found = [...range.getClientRects()].filter(({ width }) => width > 0)
    const text = node.data.slice(from, to)
    const [rect] = found
    if (!rect) {
      // A blank at the end of a line takes no room.
      const last = lines.at(-1)
      if (last && !/\n/.test(text)) last.text += text
      return
    }
    // A word that is longer than its line is broken within.
    if (to - from > 1 && found.some(({ top }) => Math.abs(top - rect.top) >= 2)) {
      const middle = from + Math.ceil((to - from) / 2)
      put(from, middle)
      put(middle, to)
      return
    }
    const last = lines.at(-1)
    if (last && Math.abs(last.top - rect.top) < 2) {
      last.text += text
      last.left = Math.min(last.left, rect.left)
      last.right = Math.max(last.right, rect.right)
    } else lines.push({ text, left: rect.left, right: rect.right, top: rect.top })
  }
  for (const piece of node.data.matchAll(pieces)) put(piece.index, piece.index + piece[0].length)
  return lines
}
