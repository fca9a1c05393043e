import type { Modifier } from '@dnd-kit/core'

/** Keeps a drag in its row. */
export const horizontalAxisModifier: Modifier = ({ transform }) => ({ ...transform, y: 0 })

/** Keeps a drag in its column. */
export const verticalAxisModifier: Modifier = ({ transform }) => ({ ...transform, x: 0 })
