import type { Editor } from '@tiptap/core'
import { useSyncExternalStore } from 'react'

interface OpenEditor {
  pageId: string
  editor: Editor
  isEditable: boolean
}

let open: OpenEditor | undefined
const listeners = new Set<() => void>()

function show(next: OpenEditor | undefined) {
  open = next
  for (const listener of listeners) listener()
}

/** Lets what stands beside a page reach its editor, until the returned function ends it. */
export function offerEditor(offered: OpenEditor): () => void {
  show(offered)
  return () => {
    if (open === offered) show(undefined)
  }
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** The editor of the page in front, if there is one. */
export const useOpenEditor = (): OpenEditor | undefined =>
  useSyncExternalStore(subscribe, () => open)
