/** A ready-made shape of the library. */
export interface ShapeDefinition {
  id: string
  label: string
  category: string
  type: string
  width: number
  height: number
  style: Record<string, unknown>
  content: Record<string, unknown>
  /** How its tile shows it. */
  preview: string
  /** Its heading within a set. */
  group?: string
}

/** Under which a shape travels as it is dragged. */
export const shapeFormat = 'application/slatewell-shape'
