import { useState } from 'react'

/**
 * A figure that is saved on leaving, so that a half typed one moves no row. Where a colleague wrote another one
 * meanwhile, `save` also hears what stood there before, so that neither is lost unasked.
 */
export function useFigure(stored: number, save: (figure: number, seen?: number) => void) {
  const [draft, setDraft] = useState<{ text: string; seen: number }>()
  return {
    value: draft?.text ?? String(stored),
    onChange: (text: string) => setDraft({ text, seen: draft?.seen ?? stored }),
    onLeave: () => {
      if (draft?.text && Number(draft.text) !== stored) {
        save(Number(draft.text), draft.seen === stored ? undefined : draft.seen)
      }
      setDraft(undefined)
    },
  }
}
