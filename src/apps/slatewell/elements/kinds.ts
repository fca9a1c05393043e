import { basicKinds } from './basicKinds.ts'
import type { ElementKind } from './elementKind.ts'
import { frameworkKinds } from './frameworkKinds.tsx'
import { widgetKinds } from './widgetKinds.ts'

/** Everything that can stand on a board, by type. */
export const kinds: ReadonlyMap<string, ElementKind> = new Map(
  [...basicKinds, ...widgetKinds, ...frameworkKinds].map((kind) => [kind.type, kind]),
)

/** Types that show more than a shape and a text. */
export const widgetTypes: ReadonlySet<string> = new Set(
  [...widgetKinds, ...frameworkKinds].map(({ type }) => type),
)
