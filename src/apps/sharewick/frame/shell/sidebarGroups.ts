import { isObject, readBoolean } from '#lib/read.ts'
import type { TopLevelView } from '../navigation/equityNavigation.ts'
import type { OfferedView } from '../navigation/offeredViews.ts'

interface SidebarGroup {
  key: string
  label: string
  views: readonly TopLevelView[]
}

export const sidebarGroups = [
  {
    key: 'ownership',
    label: 'Ownership',
    views: ['cap_table', 'stakeholders', 'rounds', 'grants', 'instruments'],
  },
  { key: 'planning', label: 'Planning', views: ['modeling', 'charts'] },
  {
    key: 'governance',
    label: 'Governance',
    views: ['board', 'compliance', 'documents', 'history'],
  },
  {
    key: 'administration',
    label: 'Administration',
    views: ['company', 'investors', 'integrations', 'data'],
  },
] as const satisfies readonly SidebarGroup[]

/** The groups with those of their views that are offered, in the order of the groups. */
export const groupViews = (views: readonly OfferedView[]) =>
  sidebarGroups
    .map(({ key, label, views: keys }) => ({
      key,
      label,
      views: keys.flatMap((each) => views.find((view) => view.key === each) ?? []),
    }))
    .filter((group) => group.views.length > 0)

/** Whether each group of the sidebar is open. */
export type SidebarGroupFlags = Record<(typeof sidebarGroups)[number]['key'], boolean>

const defaults: SidebarGroupFlags = {
  ownership: true,
  planning: true,
  governance: true,
  administration: true,
}

export const sidebarGroupsKey = 'sharewick-sidebar-groups'

/** What the user left open, on this device. */
export function readSidebarGroups(): SidebarGroupFlags {
  const flags = { ...defaults }
  if (typeof window === 'undefined') return flags
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(sidebarGroupsKey) ?? 'null')
    if (!isObject(stored)) return flags
    for (const { key } of sidebarGroups) flags[key] = readBoolean(stored[key], flags[key])
  } catch (error) {
    console.warn('Could not read Sharewick sidebar groups', error)
  }
  return flags
}
