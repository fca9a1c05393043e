import type { Slice } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'
import { ReactNodeViewRenderer } from '@tiptap/react'
import { storedNode } from '../storedNodes.ts'
import { FormFieldView } from './FormFieldView.tsx'
import { newFieldId } from './formFieldDrop.ts'

function bringsFields({ steps }: Transaction): boolean {
  return steps.some((step) => {
    let found = false
    const { slice } = step as { slice?: Slice }
    slice?.content.descendants(({ type }) => {
      found ||= type.name === 'formField'
      return !found
    })
    return found
  })
}

/** A signing field in the text. A copy is a field of its own, or one signature would fill both. */
export const formField = storedNode('formField').extend({
  addNodeView: () => ReactNodeViewRenderer(FormFieldView, { as: 'span' }),
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _, { doc, tr }) {
        if (!transactions.some((one) => one.docChanged && bringsFields(one))) return null
        const seen = new Set<string>()
        doc.descendants(({ type, attrs }, position) => {
          if (type.name !== 'formField' || !attrs.fieldId) return
          if (seen.has(attrs.fieldId)) tr.setNodeAttribute(position, 'fieldId', newFieldId())
          seen.add(attrs.fieldId)
        })
        return tr.docChanged ? tr : null
      },
    }),
  ],
})
