import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import type { RichDocument } from '#lib/richText/document.ts'
import { plainText, wordsIn } from './words.ts'

export interface TextStats {
  content: RichDocument | null
  wordCount: number
  charCount: number
  paragraphCount: number
  /** As in "3 min". */
  readingTime: string
}

const wordsPerMinute = 220

export function textStats(content: RichDocument | null): TextStats {
  const text = plainText(content)
  const wordCount = wordsIn(text).length
  return {
    content,
    wordCount,
    charCount: text.replaceAll('\n', '').length,
    paragraphCount: text.split('\n').filter((line) => line.trim()).length,
    readingTime: `${Math.ceil(wordCount / wordsPerMinute)} min`,
  }
}

/** The figures of the text, counted at each pause in writing. */
export function useTextStats(editor: Editor | undefined): TextStats {
  const [stats, setStats] = useState(() => textStats(null))
  useEffect(() => {
    if (!editor) return
    let timer: ReturnType<typeof setTimeout>
    const count = () => setStats(textStats(editor.getJSON() as RichDocument))
    const countSoon = () => {
      clearTimeout(timer)
      timer = setTimeout(count, 400)
    }
    count()
    editor.on('update', countSoon)
    return () => {
      clearTimeout(timer)
      editor.off('update', countSoon)
    }
  }, [editor])
  return stats
}
