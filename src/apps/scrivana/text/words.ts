import { docText } from '#lib/richText/docText.ts'
import { type RichNode, textAttribute } from '#lib/richText/document.ts'

/** A variable counts as the word that will stand there; a field to be filled in as none. */
const wordsOf = (node: RichNode) =>
  node.type === 'variable' ? `{{${textAttribute(node, 'variableName') ?? ''}}}` : undefined

export const plainText = (document: RichNode | null | undefined): string =>
  document ? docText(document, { wordsOf }).text : ''

export const wordsIn = (text: string): string[] => text.split(/\s+/).filter(Boolean)

export const wordCount = (document: RichNode | null | undefined): number =>
  wordsIn(plainText(document)).length
