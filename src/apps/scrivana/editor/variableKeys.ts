import { Extension, InputRule, PasteRule } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import { variablePattern } from '#lib/richText/splitTexts.ts'

interface Match {
  state: EditorState
  range: { from: number; to: number }
  match: readonly string[]
}

/** "{{client_name}}", typed or pasted, is the variable that it names. */
export const VariableKeys = Extension.create({
  name: 'variableKeys',
  addInputRules: () => [
    new InputRule({ find: new RegExp(`${variablePattern}$`, 'u'), handler: putVariable }),
  ],
  addPasteRules: () => [
    new PasteRule({ find: new RegExp(variablePattern, 'gu'), handler: putVariable }),
  ],
})

function putVariable({ state, range, match }: Match) {
  const variable = state.schema.nodes.variable!.create({ variableName: match[1] })
  state.tr.replaceWith(range.from, range.to, variable)
}
