import { textField } from '#core/richText/textField.ts'
import { variableType } from '#lib/templates/variable.ts'
import { variables } from '#lib/templates/variables.ts'

export interface VariableAttributes {
  key: string
  label: string
  format?: string | null
}

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    patternlyVariable: {
      /** Puts a field in place of the selection. */
      insertPatternlyVariable: (attributes: VariableAttributes) => ReturnType
    }
  }
}

/** A field of an agreement, selected as a whole. */
export const variableNode = textField({
  name: variableType,
  dataType: 'patternly-variable',
  attributes: { key: '', label: '', format: null },
  labelOf: ({ key, label }) => String(label || key),
  wordsOf: ({ key }) => `{{${key}}}`,
  typed: {
    pattern: /\{\{\s*([\w-]+)\s*\}\}$/,
    read: ([, key = '']) => {
      const variable = Object.hasOwn(variables, key) ? variables[key] : undefined
      return variable && { key, label: variable.label, format: insertedFormat(variable) }
    },
  },
}).extend({
  addCommands: () => ({
    insertPatternlyVariable:
      (attrs) =>
      ({ commands }) =>
        commands.insertContent({ type: variableType, attrs }),
  }),
})

/** How a field is written when someone puts it into a text. */
export const insertedFormat = ({ variable_type }: { variable_type: string }): string | null =>
  ({ currency: 'currency', percent: 'percent', date: 'date:long' })[variable_type] ?? null
