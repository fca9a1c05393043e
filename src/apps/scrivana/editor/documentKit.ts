import { SeparatorHorizontal } from 'lucide-react'
import { blockItems } from '#core/richText/blocks/blockItems.ts'
import { withBlocks } from '#core/richText/blocks/blockNodes.ts'
import type { TextAction, TextKit } from '#core/richText/kit.ts'
import { ownLine } from '#core/richText/ownLine.ts'
import { storedNodes } from '#core/richText/storedNodes.ts'
import { writingNodes } from '#core/richText/writingNodes.ts'
import { Conditional } from './conditional.ts'
import { LegalIndentExtension } from './legalIndent.ts'
import { PageBreak } from './pageBreak.ts'
import { VariableKeys } from './variableKeys.ts'

export const pageBreak: TextAction = {
  label: 'Page break',
  icon: SeparatorHorizontal,
  words: 'new page',
  makes: 'pageBreak',
  run: (editor) =>
    editor
      .chain()
      .focus()
      .command(ownLine)
      .insertContent([{ type: 'pageBreak' }, { type: 'paragraph' }])
      .run(),
}

const seen = new Set(writingNodes.map(({ name }) => name))

/** What documents can hold beyond any other text. */
export const documentKit: TextKit = {
  hasBlockLibrary: true,
  nodes: [
    ...withBlocks([...storedNodes.filter(({ name }) => !seen.has(name)), ...writingNodes]),
    PageBreak,
    Conditional,
    LegalIndentExtension,
    VariableKeys,
  ],
  slashItems: [pageBreak, ...blockItems],
}
