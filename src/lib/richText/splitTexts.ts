import type { RichNode } from './document.ts'

/** Puts nodes in place of all pieces of text that fit a global pattern; their look stays. */
export function splitTexts(
  node: RichNode,
  pattern: RegExp,
  make: (found: RegExpExecArray) => RichNode | undefined,
): RichNode {
  // Source code has braces of its own, and holds nothing but text.
  if (node.type === 'codeBlock') return node
  const content = node.content?.flatMap((child): RichNode[] => {
    if (child.type !== 'text' || !child.text) return [splitTexts(child, pattern, make)]
    const pieces: RichNode[] = []
    let from = 0
    for (const found of child.text.matchAll(pattern)) {
      const made = make(found)
      if (!made) continue
      if (found.index > from) pieces.push({ ...child, text: child.text.slice(from, found.index) })
      pieces.push({ ...made, ...(child.marks && { marks: child.marks }) })
      from = found.index + found[0].length
    }
    if (from < child.text.length) pieces.push({ ...child, text: child.text.slice(from) })
    return pieces
  })
  return content ? { ...node, content } : node
}

/** "{{client_name}}", with the name in its group. */
export const variablePattern = String.raw`\{\{\s*([\p{L}\d][\p{L}\d_ \-]*?)\s*\}\}`

/** "{{client_name}}" as the variable that it names. */
export const withVariables = (node: RichNode): RichNode =>
  splitTexts(node, new RegExp(variablePattern, 'gu'), ([, variableName]) => ({
    type: 'variable',
    attrs: { variableName },
  }))
