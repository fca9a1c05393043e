import type { TopLevelView } from '../navigation/equityNavigation.ts'

/** What the shell does for each shortcut. */
export interface EquityShortcutHandlers {
  navigateTab: (view: TopLevelView) => void
  openAddShareholder: () => void
  openAddRound: () => void
  openAddGrant: () => void
  openSettings: () => void
  openLearning: () => void
  startTour: () => void
  openShortcuts: () => void
}

export const digitViews: Partial<Record<string, TopLevelView>> = {
  1: 'cap_table',
  2: 'stakeholders',
  3: 'rounds',
  4: 'grants',
  5: 'instruments',
  6: 'modeling',
  7: 'documents',
  8: 'compliance',
  9: 'company',
}

export const actionKeys: Partial<
  Record<string, Exclude<keyof EquityShortcutHandlers, 'navigateTab'>>
> = {
  n: 'openAddShareholder',
  r: 'openAddRound',
  g: 'openAddGrant',
  s: 'openSettings',
  l: 'openLearning',
  t: 'startTour',
  '?': 'openShortcuts',
}
