import type { AccessRole } from '../settings/access.ts'
import type { Features } from '../settings/equitySettings.ts'
import {
  type EquitySubTab,
  findSection,
  offeredSubTabs,
  type TopLevelView,
  topLevelViews,
} from './equityNavigation.ts'
import type { ViewAddress } from './viewAddress.ts'

/** A view that can be opened now, with those of its sub-tabs that can. */
export interface OfferedView {
  key: TopLevelView
  label: string
  subTabs: EquitySubTab[]
}

export const placeOf = (view: string, subTab?: string) => (subTab ? `${view}/${subTab}` : view)

/**
 * Levels that see only a part of the company get only the places that are whole for them: a cap
 * table of one's own row would say that one owns everything.
 */
const placesOfLevel: Partial<Record<AccessRole, readonly string[]>> = {
  investor: [
    'cap_table',
    'stakeholders',
    'rounds',
    'company/profile',
    'charts/ownership',
    'history/ledger',
  ],
  employee: ['grants/options', 'grants/exercises', 'company/profile'],
}

interface Visitor {
  features: Features
  /** The level to hold the visitor to; none for full access. */
  restriction?: AccessRole
  /** Whether a place has a screen. */
  exists: (place: string) => boolean
}

export function offeredViews({ features, restriction, exists }: Visitor): OfferedView[] {
  const places = restriction && placesOfLevel[restriction]
  const isOpen = (place: string) => exists(place) && (!places || places.includes(place))
  return topLevelViews.flatMap((view) => {
    const section = findSection(view.key)
    if (!section) return isOpen(view.key) ? [{ ...view, subTabs: [] }] : []
    const subTabs = offeredSubTabs(section, features, !restriction).filter(({ slug }) =>
      isOpen(placeOf(view.key, slug)),
    )
    return subTabs.length > 0 ? [{ ...view, subTabs }] : []
  })
}

/** Where an address leads: to what it names if that is offered, else to the nearest place that is. */
export function landOn(address: ViewAddress | undefined, views: OfferedView[]): ViewAddress {
  if (address?.view === 'settings' || address?.view === 'account') return address
  const view =
    views.find(({ key }) => key === address?.view) ??
    // Whoever may not see the cap table comes for their grants, not for the company's particulars.
    views.find(({ key }) => key !== 'company') ??
    views[0]
  if (!view) return { view: 'settings' }
  const subTab = view.subTabs.find(({ slug }) => slug === address?.subTab) ?? view.subTabs[0]
  return { view: view.key, ...(subTab && { subTab: subTab.slug }) }
}
