const width = 576
const margin = 12
const usualHeight = 520

type Place = Pick<DOMRect, 'top' | 'bottom' | 'left'>

export interface PanelPlace {
  position: 'fixed'
  left: number
  top: number
  width: number
  maxWidth: string
}

/** Where the panel stands beside a selection: below it, or above where there is more room. */
export function placeAskAiPanel(selection: Place | null | undefined): PanelPlace | undefined {
  if (!selection || typeof window === 'undefined') return undefined
  const { innerWidth, innerHeight } = window
  const height = Math.min(usualHeight, innerHeight - 2 * margin)
  const below = innerHeight - selection.bottom
  const isBelow = below >= height + margin || below >= selection.top
  const top = isBelow
    ? Math.min(selection.bottom + margin, innerHeight - height - margin)
    : selection.top - margin - height
  return {
    position: 'fixed',
    left: Math.max(margin, Math.min(selection.left, innerWidth - width - margin)),
    top: Math.max(margin, top),
    width,
    maxWidth: `calc(100vw - ${2 * margin}px)`,
  }
}
