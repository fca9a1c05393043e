import { type RichNode, textAttribute } from '#lib/richText/document.ts'
import { withVariables } from '#lib/richText/splitTexts.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'

/** The variables that a text names, also in its conditions, in the order in which they appear. */
export function usedVariables(document: RichNode): string[] {
  const names = new Set<string>()
  walkDoc(document, (node) => {
    const name = textAttribute(node, node.type === 'conditional' ? 'variable' : 'variableName')
    if (name && (node.type === 'conditional' || node.type === 'variable')) names.add(name)
  })
  return [...names]
}

/** Those that a filled-in text still shows by their names. */
export const missingVariables = (filled: RichNode): string[] => usedVariables(withVariables(filled))
