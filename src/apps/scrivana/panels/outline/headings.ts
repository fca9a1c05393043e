import type { Editor } from '@tiptap/core'
import { useCallback, useEffect, useState } from 'react'

export interface HeadingEntry {
  level: number
  text: string
  /** Where the heading begins in the text. */
  pos: number
}

export function headingsIn(editor: Editor): HeadingEntry[] {
  const found: HeadingEntry[] = []
  editor.state.doc.descendants((node, pos) => {
    if (node.type.name !== 'heading') return !node.isTextblock
    found.push({ level: Number(node.attrs.level) || 1, text: node.textContent, pos })
    return false
  })
  return found
}

/** The headings of the text as it changes. */
export function useHeadings(editor: Editor | undefined) {
  const [headings, setHeadings] = useState<HeadingEntry[]>([])
  const refresh = useCallback(() => setHeadings(editor ? headingsIn(editor) : []), [editor])
  useEffect(() => {
    refresh()
    editor?.on('update', refresh)
    return () => {
      editor?.off('update', refresh)
    }
  }, [editor, refresh])
  return { headings, refresh }
}

/** Puts the caret into a heading and brings it to the middle of the view. */
export function goToHeading(editor: Editor, { pos }: HeadingEntry): void {
  editor
    .chain()
    .setTextSelection(pos + 1)
    .run()
  editor.view.focus()
  const { node } = editor.view.domAtPos(pos + 1)
  const element = node instanceof Element ? node : node.parentElement
  element?.scrollIntoView({ behavior: 'smooth', block: 'center' })
}
