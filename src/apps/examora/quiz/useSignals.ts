/*
 * Listens on the document for the events that the settings name and hands each one to note with
 * its time. All listeners hang on one abort signal, so a single call removes them when the
 * component goes or a setting changes. The caller should pass a note that stays the same between
 * renders: a new one restarts the effect, and a departure that is being timed is lost.
 */
import { useEffect } from 'react'
import type { SentSignal } from './visit.ts'

/** Where anything is noted, so are long texts that come from elsewhere. */
export const notesPastes = (notes: Readonly<Record<string, boolean>>) =>
  !notes.copyPasteBlock &&
  ['tabDetection', 'rightClickBlock', 'fullscreenEnforce', 'browserFingerprint'].some(
    (name) => notes[name],
  )

/** Notes what the invitation said would be noted, with its time. It ends nothing. */
export function useSignals(
  notes: Readonly<Record<string, boolean>>,
  note: (signal: SentSignal) => void,
): void {
  // Taken out one by one so that the effect depends on their values; a new notes object with the
  // same settings then restarts nothing.
  const { tabDetection, copyPasteBlock, rightClickBlock, fullscreenEnforce } = notes
  const arePastesNoted = notesPastes(notes)
  useEffect(() => {
    const stop = new AbortController()
    const listen = <Name extends keyof DocumentEventMap>(
      name: Name,
      heard: (event: DocumentEventMap[Name]) => void,
    ) => document.addEventListener(name, heard, { signal: stop.signal })
    let leftAt: number | undefined
    if (tabDetection) {
      listen('visibilitychange', () => {
        if (document.visibilityState === 'hidden') leftAt = Date.now()
        else if (leftAt !== undefined) {
          // Leaving at 10:00:00 and returning at 10:00:42 gives 42, reported on return with the
          // moment of leaving as its time.
          const seconds = Math.round((Date.now() - leftAt) / 1000)
          note({ kind: 'tab_switch', at: leftAt, seconds })
          leftAt = undefined
        }
      })
    }
    if (copyPasteBlock) {
      const block = (event: ClipboardEvent) => {
        event.preventDefault()
        note({ kind: 'copy_paste', at: Date.now(), detail: event.type })
      }
      for (const name of ['copy', 'cut', 'paste'] as const) listen(name, block)
    } else if (arePastesNoted) {
      listen('paste', ({ clipboardData }) => {
        const { length } = clipboardData?.getData('text') ?? ''
        // A paste of 20 letters passes unnoted, one of 21 is noted. The text itself is not passed
        // on, just its length.
        if (length > 20)
          note({ kind: 'copy_paste', at: Date.now(), detail: `${length} letters pasted` })
      })
    }
    if (rightClickBlock) {
      listen('contextmenu', (event) => {
        event.preventDefault()
        note({ kind: 'right_click', at: Date.now() })
      })
    }
    if (fullscreenEnforce) {
      listen('fullscreenchange', () => {
        if (!document.fullscreenElement) note({ kind: 'fullscreen_exit', at: Date.now() })
      })
    }
    return () => stop.abort()
  }, [tabDetection, copyPasteBlock, arePastesNoted, rightClickBlock, fullscreenEnforce, note])
}
