import { useCallback, useEffect, useState } from 'react'

/**
 * What the figures of a table need where their column would cut them: without its last digits, an
 * amount reads like another one. `lookThrough` measures those in view, before they are seen.
 */
export function useWholeFigures(scroller: HTMLElement | null, scale: number) {
  const [figures, setFigures] = useState<Readonly<Record<string, number>>>({})
  const lookThrough = useCallback(() => {
    const cut: Record<string, number> = {}
    for (const cell of scroller?.querySelectorAll<HTMLElement>('td[data-figure]') ?? []) {
      if (cell.scrollWidth <= cell.clientWidth) continue
      const id = cell.dataset.figure!
      // With the margin at its end.
      cut[id] = Math.max(cut[id] ?? 0, Math.ceil(cell.scrollWidth / scale) + 12)
    }
    setFigures((known) =>
      Object.entries(cut).some(([id, width]) => width > (known[id] ?? 0))
        ? {
            ...known,
            ...Object.fromEntries(
              Object.entries(cut).map(([id, width]) => [id, Math.max(width, known[id] ?? 0)]),
            ),
          }
        : known,
    )
  }, [scroller, scale])
  // The first rows may be drawn before their font is here, whose digits are wider.
  useEffect(() => {
    const { fonts } = document
    fonts?.addEventListener('loadingdone', lookThrough)
    return () => fonts?.removeEventListener('loadingdone', lookThrough)
  }, [lookThrough])
  return { figures, lookThrough }
}
