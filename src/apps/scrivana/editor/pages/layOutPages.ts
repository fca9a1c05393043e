export interface PageRoom {
  /** Of a sheet, in pixels at a zoom of 1. */
  height: number
  /** Between two sheets. */
  gap: number
}

/**
 * Moves the text of each page to the top of its sheet, by the room that `pageStarts` keeps before it. All places are
 * read before one is written, or a long text would be measured a hundred times.
 */
export function layOutPages(text: HTMLElement, { height, gap }: PageRoom): void {
  const rooms = [...text.querySelectorAll<HTMLElement>('.page-start')]
  if (rooms.length === 0) return
  const frame = text.getBoundingClientRect()
  const scale = frame.width / text.offsetWidth || 1
  const ends = rooms.map((room) => (room.getBoundingClientRect().bottom - frame.top) / scale)
  let former = 0
  let present = 0
  rooms.forEach((room, n) => {
    const had = Number(room.dataset.room ?? 0)
    former += had
    const wanted = (n + 1) * (height + gap) - (ends[n]! - former) - present
    present += wanted
    if (Math.abs(wanted - had) < 0.5) {
      present += had - wanted
      return
    }
    room.dataset.room = String(wanted)
    room.style.height = `${Math.max(0, wanted)}px`
    room.style.marginTop = `${Math.min(0, wanted)}px`
  })
}
