import { type ComponentType, type LazyExoticComponent, lazy } from 'react'

/** A screen of the equity product. Each feature folder lists its own in a file `views.ts`. */
export interface EquityView {
  /** Its place: a top-level view ("cap_table"), or a section and sub-tab ("grants/options"). */
  at: string
  load: () => Promise<{ default: ComponentType }>
}

const modules = import.meta.glob<EquityView[]>('./*/views.ts', { eager: true, import: 'default' })

const screens = new Map<string, LazyExoticComponent<ComponentType>>(
  Object.values(modules)
    .flat()
    .map(({ at, load }) => [at, lazy(load)]),
)

/** The screen at a place, or nothing while it does not exist; such a place is not offered. */
export const screenAt = (at: string) => screens.get(at)
