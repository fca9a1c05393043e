import { clamp } from '#lib/number.ts'

/** In cells of the dashboard's grid, from its top left corner. */
export interface WidgetGrid {
  x: number
  y: number
  w: number
  h: number
}

interface Placed {
  id: string
  grid: WidgetGrid
}

export const gridColumns = 12

const overlaps = (one: WidgetGrid, other: WidgetGrid) =>
  one.x < other.x + other.w &&
  other.x < one.x + one.w &&
  one.y < other.y + other.h &&
  other.y < one.y + one.h

const fitted = ({ x, y, w, h }: WidgetGrid): WidgetGrid => {
  const width = clamp(w, 1, gridColumns)
  return { x: clamp(x, 0, gridColumns - width), y: Math.max(0, y), w: width, h: Math.max(1, h) }
}

/** Moves everything up as far as it goes without passing what lies above it. `first` wins its place. */
export function settle<Widget extends Placed>(
  widgets: readonly Widget[],
  first?: string,
): Widget[] {
  const order = widgets
    .map((widget) => ({ ...widget, grid: fitted(widget.grid) }))
    .sort(
      (one, other) =>
        one.grid.y - other.grid.y ||
        Number(other.id === first) - Number(one.id === first) ||
        one.grid.x - other.grid.x,
    )
  const places = new Map<string, WidgetGrid>()
  for (const { id, grid } of order) {
    const isFree = (y: number) =>
      ![...places.values()].some((taken) => overlaps(taken, { ...grid, y }))
    let { y } = grid
    while (!isFree(y)) y += 1
    while (y > 0 && isFree(y - 1)) y -= 1
    places.set(id, { ...grid, y })
  }
  return widgets.map((widget) => ({ ...widget, grid: places.get(widget.id)! }))
}

/** Two people may put something in the same free place at once: then everything makes room. */
export const makeRoom = <Widget extends Placed>(widgets: Widget[]): Widget[] =>
  widgets.some(({ grid }, place) => widgets.slice(0, place).some((it) => overlaps(grid, it.grid)))
    ? settle(widgets)
    : widgets

/** Gives one widget another place or size; the others make room. */
export const arrange = <Widget extends Placed>(
  widgets: readonly Widget[],
  id: string,
  change: Partial<WidgetGrid>,
): Widget[] =>
  settle(
    widgets.map((widget) =>
      widget.id === id ? { ...widget, grid: fitted({ ...widget.grid, ...change }) } : widget,
    ),
    id,
  )

/** The first place from the top where something of this size has room. */
export function freePlace(
  widgets: readonly Placed[],
  { w, h }: Pick<WidgetGrid, 'w' | 'h'>,
): WidgetGrid {
  for (let y = 0; ; y += 1) {
    for (let x = 0; x <= gridColumns - w; x += 1) {
      const place = { x, y, w, h }
      if (!widgets.some(({ grid }) => overlaps(grid, place))) return place
    }
  }
}
