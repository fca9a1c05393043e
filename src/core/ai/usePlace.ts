import type { Editor } from '@tiptap/core'
import { type RefObject, useEffect, useRef } from 'react'
import type { Place } from './passage.ts'

/** Where a passage stands while a model works on it: it moves with what people write before it. */
export function usePlace(
  editor: Editor | null | undefined,
  begin?: Place,
): RefObject<Place | undefined> {
  const place = useRef(begin)
  useEffect(() => {
    if (!editor) return
    const follow = ({ transaction }: { transaction: Editor['state']['tr'] }) => {
      if (!place.current || !transaction.docChanged) return
      const { from, to } = place.current
      const { mapping } = transaction
      place.current = { from: mapping.map(from, 1), to: mapping.map(to, -1) }
    }
    editor.on('transaction', follow)
    return () => {
      editor.off('transaction', follow)
    }
  }, [editor])
  return place
}
