import type { Editor } from '@tiptap/core'
import { useEffect } from 'react'
import type { RichDocument } from '#lib/richText/document.ts'
import { keepVersion } from '../records/versions.ts'

const interval = 5 * 60_000

/**
 * Keeps what is written as versions, every few minutes and when the document is left. One that can't be
 * stored is tried with the next; the text itself is kept elsewhere.
 */
export function useVersionAutosave(
  documentId: string,
  editor: Editor | undefined,
  content: () => RichDocument,
): void {
  useEffect(() => {
    if (!editor) return
    let isChanged = false
    const mark = () => {
      isChanged = true
    }
    const keep = () => {
      if (!isChanged) return
      isChanged = false
      keepVersion(documentId, content()).catch(mark)
    }
    editor.on('update', mark)
    const timer = setInterval(keep, interval)
    return () => {
      editor.off('update', mark)
      clearInterval(timer)
      keep()
    }
  }, [documentId, editor, content])
}
