import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import type { RichDocument } from '#lib/richText/document.ts'
import { usedVariables } from './usedVariables.ts'

/** The variables in the text, looked for again whenever the writer pauses. */
export function useUsedVariables(editor: Editor | undefined, content: () => RichDocument) {
  const [names, setNames] = useState(() => usedVariables(content()))
  useEffect(() => {
    if (!editor) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const look = () =>
      setNames((held) => {
        const found = usedVariables(editor.getJSON() as RichDocument)
        return found.join() === held.join() ? held : found
      })
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(look, 300)
    }
    look()
    editor.on('update', wait)
    return () => {
      clearTimeout(timer)
      editor.off('update', wait)
    }
  }, [editor])
  return names
}
