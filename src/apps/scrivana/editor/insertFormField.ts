import type { Editor } from '@tiptap/core'

interface DraggedField {
  fieldType: string
  label: string
  required?: boolean
  recipientId?: string
  recipientColor?: string
  placeholder?: string
  options?: string
}

const newFieldId = () =>
  `ff_${Array.from(crypto.getRandomValues(new Uint8Array(7)), (n) => (n % 36).toString(36)).join('')}`

/** Puts a signing field into the text: within a line, or between blocks in a line of its own. */
export function insertFormField(editor: Editor, position: number, field: DraggedField): void {
  const node = {
    type: 'formField',
    attrs: {
      fieldId: newFieldId(),
      fieldType: field.fieldType,
      label: field.label,
      required: field.required ?? false,
      recipientId: field.recipientId ?? '',
      recipientColor: field.recipientColor ?? '#6366f1',
      placeholder: field.placeholder ?? '',
      options: field.options ?? '',
      value: '',
    },
  }
  const isInLine = editor.state.doc.resolve(position).parent.inlineContent
  editor
    .chain()
    .focus()
    .insertContentAt(position, isInLine ? node : { type: 'paragraph', content: [node] })
    .run()
}
