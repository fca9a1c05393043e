import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import { type RichNode, textAttribute } from '#lib/richText/document.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'

/** A signing field that stands in the text. */
export interface PlacedField {
  id: string
  type: string
  label: string
  required: boolean
  recipientId: string
  placeholder: string
  options: string
  value: string
}

export function fieldsIn(document: RichNode): PlacedField[] {
  const fields: PlacedField[] = []
  walkDoc(document, (node) => {
    if (node.type !== 'formField') return
    const text = (name: string) => textAttribute(node, name) ?? ''
    fields.push({
      id: text('fieldId'),
      type: text('fieldType') || 'text',
      label: text('label'),
      required: node.attrs?.required === true,
      recipientId: text('recipientId'),
      placeholder: text('placeholder'),
      options: text('options'),
      value: text('value'),
    })
  })
  return fields
}

const none: PlacedField[] = []

/** The fields in the text, looked for again whenever the writer pauses. */
export function usePlacedFields(editor: Editor | undefined): PlacedField[] {
  const [fields, setFields] = useState(none)
  useEffect(() => {
    if (!editor) return setFields(none)
    let timer: ReturnType<typeof setTimeout> | undefined
    const look = () => {
      const found: PlacedField[] = []
      editor.state.doc.descendants((node) => {
        if (node.type.name === 'formField')
          found.push(...fieldsIn({ type: 'doc', content: [node.toJSON()] }))
        return !node.isTextblock || node.childCount > 0
      })
      setFields(found)
    }
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(look, 150)
    }
    look()
    editor.on('update', wait)
    return () => {
      clearTimeout(timer)
      editor.off('update', wait)
    }
  }, [editor])
  return fields
}

/** Changes the attributes of all fields that fit, in one step to undo. */
export function changeFields(
  editor: Editor,
  fits: (attrs: Record<string, unknown>) => boolean,
  change: Record<string, unknown> | 'remove',
): void {
  const { tr, doc } = editor.state
  const found: number[] = []
  doc.descendants((node, position) => {
    if (node.type.name === 'formField' && fits(node.attrs)) found.push(position)
  })
  // From the end, so that what is removed moves none of the others.
  for (const position of found.reverse()) {
    if (change === 'remove') tr.delete(position, position + 1)
    else {
      for (const [name, value] of Object.entries(change)) tr.setNodeAttribute(position, name, value)
    }
  }
  if (found.length > 0) editor.view.dispatch(tr)
}
