import type { AppView } from '#core/frame/appViews.ts'
import { lazyView } from '#core/ui/lazyView.ts'
import type { FinanceModule } from '../modules/modules.ts'
import type { FinanceSection } from './FinanceSection.ts'
import { type Place, placeGroups } from './places.ts'

export interface ListedSection extends Place {
  /** The heading under which the sidebar has it; empty for the one without. */
  group: string
  view: AppView
  /** Brings the code of its first screen ahead of time. */
  preload: () => void
  module: FinanceModule
}

const places = new Map(
  placeGroups.flatMap(({ label = '', places }) =>
    places.map((place) => [place.key, { ...place, group: label }]),
  ),
)
const order = [...places.keys()]
const rank = (key: string) => (places.has(key) ? order.indexOf(key) : order.length)

/** Completes what a folder says of its section with what the product's map knows of the place. */
export function listSection(section: FinanceSection): ListedSection {
  const { load, tabs, maturity, tier, needs, skeleton, isFull, ownsTitle, isUnlisted, ...own } =
    section
  const { key, label, icon, area, group = '' } = { ...places.get(section.key), ...own }
  if (!label || !icon || !area) {
    throw new Error(`Say the label, icon and area of the finance section "${section.key}".`)
  }
  const screen = load && lazyView(load)
  const parts = tabs?.map(({ load: part, ...tab }) => ({ ...tab, screen: lazyView(part) }))
  return {
    key,
    label,
    icon,
    area,
    group,
    preload: () => (screen ?? parts?.[0]?.screen)?.preload(),
    view: {
      key,
      label,
      icon,
      right: `${area}.view`,
      skeleton,
      isFull,
      ownsTitle,
      isUnlisted,
      screen,
      tabs: parts,
    },
    module: {
      id: key,
      label,
      group,
      maturity: maturity ?? 'complete',
      tier: tier ?? 'standard',
      needs: needs ?? [],
    },
  }
}

/** Every section that a folder of this app lists in its `views.ts`, in the order of the sidebar. */
export const sections: readonly ListedSection[] = Object.values(
  import.meta.glob<readonly FinanceSection[]>('../*/**/views.ts', {
    eager: true,
    import: 'default',
  }),
)
  .flat()
  .map(listSection)
  .sort((a, b) => rank(a.key) - rank(b.key))

/** What can be switched off: all but the page that the app opens on, and parts of other sections. */
export const financeModules: readonly FinanceModule[] = sections
  .filter(({ key, view }) => key !== 'dashboard' && !view.isUnlisted)
  .map(({ module }) => module)
