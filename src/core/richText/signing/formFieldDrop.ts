import { type Editor, Extension } from '@tiptap/core'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { isObject } from '#lib/read.ts'

export const formFieldData = 'application/scrivana-form-field'

/** What a palette of fields puts under `formFieldData`, as JSON, when a field is dragged from it. */
export interface FieldTemplate {
  fieldType: string
  label: string
  required?: boolean
  recipientId?: string
  recipientColor?: string
  placeholder?: string
  options?: string
}

type TakeField = (position: number, field: FieldTemplate) => void

declare module '@tiptap/core' {
  interface Storage {
    formFieldDrop: { take?: TakeField }
  }
}

const key = new PluginKey<number | null>('formFieldDrop')

function readField(json: string): FieldTemplate | undefined {
  try {
    const field: unknown = JSON.parse(json)
    return isObject(field) && typeof field.fieldType === 'string'
      ? ({ label: '', ...field } as unknown as FieldTemplate)
      : undefined
  } catch {
    return undefined
  }
}

function line(): HTMLElement {
  const sign = document.createElement('span')
  sign.className = 'field-drop'
  return sign
}

/** Takes signing fields that are dragged into the text, with a line where each would land. */
export function formFieldDropPlugin(onDrop: () => TakeField | undefined): Plugin<number | null> {
  let last: number | undefined
  let frame = 0
  const mark = (view: EditorView, position: number | null) => {
    cancelAnimationFrame(frame)
    if (key.getState(view.state) !== position) {
      view.dispatch(view.state.tr.setMeta(key, { position }))
    }
  }
  const forget = (view: EditorView) => {
    last = undefined
    mark(view, null)
  }
  const placeUnder = (view: EditorView, { clientX: left, clientY: top }: DragEvent) =>
    view.posAtCoords({ left, top })?.pos
  const isField = ({ dataTransfer }: DragEvent) =>
    onDrop() !== undefined && dataTransfer?.types.includes(formFieldData)

  return new Plugin<number | null>({
    key,
    state: {
      init: () => null,
      apply(transaction, before) {
        const asked = transaction.getMeta(key) as { position: number | null } | undefined
        if (asked) return asked.position
        return before === null ? null : transaction.mapping.map(before)
      },
    },
    props: {
      decorations(state) {
        const position = key.getState(state)
        return typeof position === 'number'
          ? DecorationSet.create(state.doc, [Decoration.widget(position, line, { side: -1 })])
          : null
      },
      handleDOMEvents: {
        dragover(view, event) {
          if (!view.editable || !isField(event)) return false
          event.preventDefault()
          event.dataTransfer!.dropEffect = 'copy'
          const position = placeUnder(view, event)
          if (position === undefined || position === last) return true
          last = position
          cancelAnimationFrame(frame)
          frame = requestAnimationFrame(() => mark(view, position))
          return true
        },
        dragleave(view, event) {
          if (!view.dom.contains(event.relatedTarget as Element | null)) forget(view)
          return false
        },
        drop(view, event) {
          const take = onDrop()
          const json = event.dataTransfer?.getData(formFieldData)
          if (!take || !json || !view.editable) return false
          event.preventDefault()
          event.stopPropagation()
          const position = placeUnder(view, event) ?? view.state.doc.content.size
          forget(view)
          const field = readField(json)
          if (field) take(position, field)
          return true
        },
      },
    },
    view: () => ({ destroy: () => cancelAnimationFrame(frame) }),
  })
}

export const FormFieldDrop = Extension.create<Record<string, never>, { take?: TakeField }>({
  name: 'formFieldDrop',
  addStorage: () => ({}),
  addProseMirrorPlugins() {
    const { editor } = this
    return [formFieldDropPlugin(() => editor.storage.formFieldDrop.take)]
  },
})

export const newFieldId = (): string =>
  `ff_${Array.from(crypto.getRandomValues(new Uint8Array(7)), (byte) => (byte % 36).toString(36)).join('')}`

/** Puts a field into the text, or into a line of its own where there is none. */
export function insertFormField(editor: Editor, position: number, field: FieldTemplate): void {
  const { doc } = editor.state
  const node = { type: 'formField', attrs: { ...field, fieldId: newFieldId() } }
  const isInText = doc.resolve(position).parent.inlineContent
  editor
    .chain()
    .focus(undefined, { scrollIntoView: false })
    .insertContentAt(position, isInText ? node : { type: 'paragraph', content: [node] }, {
      updateSelection: false,
    })
    .run()
}
