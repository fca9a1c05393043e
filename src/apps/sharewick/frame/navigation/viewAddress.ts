import { type AccountPanelKey, normalizeAccountPanel } from './accountPanels.ts'
import {
  equityNavigation,
  findSection,
  type TopLevelView,
  topLevelViews,
} from './equityNavigation.ts'
import { resolveSettingsPanelKey, type SettingsPanelKey } from './settingsPanels.ts'

/** The view that a page address names: "#view=grants/exercises". */
export type ViewAddress =
  | { view: TopLevelView; subTab?: string; panel?: undefined }
  | { view: 'settings'; panel?: SettingsPanelKey; subTab?: undefined }
  | { view: 'account'; panel: AccountPanelKey; subTab?: undefined }

/** Two-part addresses that lead to a view without sub-tabs. */
export const viewAliases = new Map<string, TopLevelView>([
  ['company/cap-table', 'cap_table'],
  ['company/stakeholders', 'stakeholders'],
  ['company/rounds', 'rounds'],
])

const findTopLevel = (key: string | undefined): TopLevelView | undefined =>
  topLevelViews.find((view) => view.key === key)?.key

/** Older addresses name a sub-tab by an id of its own; any other id may be a view itself. */
function viewFromLegacyId(id: string): { view: string; subTab?: string } {
  for (const { key, subTabs } of equityNavigation) {
    const subTab = subTabs.find(({ oldView }) => oldView === id)
    if (subTab) return { view: key, subTab: subTab.slug }
  }
  return { view: id }
}

const addressOfPage = () => (typeof window === 'undefined' ? '' : window.location.hash)

/** Reads the fragment of the page's address, or the one given; nothing when it names no view. */
export function readViewFromAddress(fragment = addressOfPage()): ViewAddress | undefined {
  const [, first, second] = /^#view=([a-z_]+)(?:\/([a-z-]+))?$/.exec(fragment) ?? []
  if (!first) return undefined
  if (first === 'settings') return { view: 'settings', panel: resolveSettingsPanelKey(second) }
  if (first === 'account') return { view: 'account', panel: normalizeAccountPanel(second) }

  const alias = findTopLevel(viewAliases.get(`${first}/${second}`))
  if (alias) return { view: alias }

  const section = findSection(first)
  const subTab = section?.subTabs.find(({ slug }) => slug === second) ?? section?.subTabs[0]
  const named = section ? { view: first, subTab: subTab?.slug } : viewFromLegacyId(first)
  const view = findTopLevel(named.view)
  return view && { view, subTab: named.subTab }
}

/** The fragment that reads back as the same view. */
export function writeViewAddress({ view, panel, subTab }: ViewAddress): string {
  const second = panel ?? subTab
  return `#view=${view}${second ? `/${second}` : ''}`
}
