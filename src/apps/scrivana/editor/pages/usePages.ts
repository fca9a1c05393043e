import type { Editor } from '@tiptap/core'
import { useEffect, useRef, useState } from 'react'
import type { Paper } from '#lib/papers/paper.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'
import { layOutPages, type PageRoom } from './layOutPages.ts'
import {
  endPageStarts,
  followChanges,
  pageOfCursor,
  pageStarts,
  showPageStarts,
} from './pageStarts.ts'

interface Found {
  id: number
  pages: number
  starts: (number | undefined)[]
  failure?: string
}

export interface Pages {
  count: number
  /** That of the cursor. */
  current: number
}

/** How long writing has to pause before its pages are found anew, and for how long it can put that off. */
const pause = 300
const longest = 700

interface PagesOptions {
  /** The text as the paper that is made of it, with the places of its words. */
  paper: (content: RichDocument, placeOf: (node: RichNode) => number | undefined) => Promise<Paper>
  content: () => RichDocument
  room: PageRoom
  /** Told how many pages there are, whenever they were found. */
  onCount?: (count: number) => void
  /** Changes whenever the paper looks different though the text is the same. */
  look: string
}

/** Lays an editor's text on the pages that its PDF will have. Without an editor, or while off, there are none. */
export function usePages(
  editor: Editor | undefined,
  isOn: boolean,
  { paper, content, room, onCount, look }: PagesOptions,
): Pages {
  const [pages, setPages] = useState<Pages>({ count: 1, current: 1 })
  const latest = useRef({ paper, content, room, onCount })
  latest.current = { paper, content, room, onCount }

  // biome-ignore lint/correctness/useExhaustiveDependencies: another look has other pages.
  useEffect(() => {
    if (!editor || !isOn) return
    editor.registerPlugin(pageStarts())
    const worker = new Worker(new URL('./pages.worker.ts', import.meta.url), { type: 'module' })
    const text = editor.view.dom
    let timer: ReturnType<typeof setTimeout> | undefined
    let frame = 0
    let asked = 0
    /** Since when a change waits to be laid out. */
    let since = 0
    let following: ReturnType<typeof followChanges> | undefined

    const settle = () => {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(() => layOutPages(text, latest.current.room))
    }
    const tellPage = () => {
      const current = pageOfCursor(editor)
      setPages((held) => (held.current === current ? held : { ...held, current }))
    }
    const find = async () => {
      since = 0
      following?.end()
      following = followChanges(editor)
      asked += 1
      const id = asked
      const places = new Map<RichNode, number>()
      const present = latest.current.content()
      walkDoc(present, (node, { position }) => {
        if (node.type === 'text') places.set(node, position)
      })
      const made = await latest.current.paper(present, (node) => places.get(node))
      if (id === asked) worker.postMessage({ id, paper: made })
    }
    const findSoon = () => {
      const now = Date.now()
      since ||= now
      clearTimeout(timer)
      const wait = Math.max(0, Math.min(pause, since + longest - now))
      timer = setTimeout(() => void find().catch(console.error), wait)
    }
    worker.addEventListener('message', ({ data }: MessageEvent<Found>) => {
      if (data.id !== asked || !following) return
      if (data.failure) return console.error('The pages could not be found:', data.failure)
      const starts = data.starts.flatMap((start) => start ?? [])
      showPageStarts(editor, starts, following.changes)
      layOutPages(text, latest.current.room)
      setPages({ count: data.pages, current: pageOfCursor(editor) })
      latest.current.onCount?.(data.pages)
    })
    void find().catch(console.error)
    const sizes = new ResizeObserver(settle)
    sizes.observe(text)
    editor.on('update', findSoon)
    editor.on('selectionUpdate', tellPage)
    return () => {
      clearTimeout(timer)
      cancelAnimationFrame(frame)
      sizes.disconnect()
      following?.end()
      worker.terminate()
      editor.off('update', findSoon)
      editor.off('selectionUpdate', tellPage)
      if (!editor.isDestroyed) endPageStarts(editor)
    }
  }, [editor, isOn, look])
  return pages
}
