import type { ComponentType } from 'react'
import type { tableQuery } from '#core/data/queries.ts'
import { lazyView } from '#core/ui/lazyView.ts'

/** A screen of the equity product. Each feature folder lists its own in a file `views.ts`. */
export interface EquityView {
  /** Its place: a top-level view ("cap_table"), or a section and sub-tab ("grants/options"). */
  at: string
  load: () => Promise<{ default: ComponentType }>
  /** How many things wait there for someone, for the badge on its tab. */
  pending?: (companyId: string) => ReturnType<typeof tableQuery<number>>
}

const modules = import.meta.glob<EquityView[]>('./*/views.ts', { eager: true, import: 'default' })

const views = new Map(
  Object.values(modules)
    .flat()
    .map((view) => [view.at, { ...view, screen: lazyView(view.load) }]),
)

/** The screen at a place, or nothing while it does not exist; such a place is not offered. */
export const screenAt = (at: string): ComponentType | undefined => views.get(at)?.screen

export const pendingAt = (at: string) => views.get(at)?.pending
