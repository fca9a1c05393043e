import type { ComponentType, ReactNode } from 'react'
import type { Icon } from '#core/ui/icon.ts'
import type { LazyView } from '#core/ui/lazyView.ts'
import type { WorkspaceRole } from '#core/workspaces/workspaces.ts'

/** Who may see something. Both must hold where both are given; without either, everyone may. */
export interface Gate {
  /** The least role in the workspace. */
  role?: WorkspaceRole
  /** A right of the app's own, such as "payroll.run": the frame asks the app's `may`. */
  right?: string
}

/** Whether a gate is open; undefined while the answer is on its way. */
export type Access = (gate: Gate) => boolean | undefined

export interface ViewTab extends Gate {
  key: string
  label: string
  /** Its name in full: the title bar shows it, the palette finds it. Without it, the title bar names the view. */
  title?: string
  screen: ComponentType & Partial<Pick<LazyView, 'preload'>>
}

/** A place of an app that people go to. */
export interface AppView extends Gate {
  /** Its part of the address. */
  key: string
  label: string
  /** Its name in full: the title bar shows it, the palette finds it. */
  title?: string
  icon: Icon
  /** Made with `lazyView`, so that its code loads when it is first shown. */
  screen?: ComponentType & Partial<Pick<LazyView, 'preload'>>
  /** In place of a screen: its parts, each under an address of its own. */
  tabs?: readonly ViewTab[]
  /** Shown while its code loads, in the shape of what comes. */
  skeleton?: ReactNode
  /** Reaches the edges of its room and scrolls inside: a grid, a board, an editor. */
  isFull?: boolean
  /** The screen has a heading of its own, so the title bar leaves it out. */
  ownsTitle?: boolean
  /** Opened from other views only; the sidebar and the palette leave it out. */
  isUnlisted?: boolean
  /** Answers to every address that names no view: the app's records stand right below its own. */
  isForRecords?: boolean
}

export interface ViewGroup {
  /** Its heading; the first group often does without. */
  label?: string
  /** Folded until someone opens it or one of its views: for an app with more views than a window is high. */
  startsFolded?: boolean
  views: readonly AppView[]
}

/** The groups as one person sees them, with those of the tabs that are open. */
export const offeredGroups = (groups: readonly ViewGroup[], allows: Access): ViewGroup[] =>
  groups.map(({ views, ...group }) => ({
    ...group,
    views: views
      .filter((view) => accessTo(view, allows))
      .map((view) => ({ ...view, tabs: view.tabs?.filter((tab) => allows(tab)) })),
  }))

/** A view in tabs is as open as the most open of them. */
function accessTo(view: AppView, allows: Access): boolean | undefined {
  const own = allows(view)
  if (!own || !view.tabs) return own
  const answers = view.tabs.map((tab) => allows(tab))
  return answers.includes(true) || (answers.includes(undefined) ? undefined : false)
}

/** Where a place leads one person. */
export type Landing =
  /** `detail` follows the view in the address, such as a record's id. */
  | { view: AppView; tab?: ViewTab; detail: string }
  /** Whether they may go there isn't known yet. */
  | 'waiting'
  /** They may not; without a view, nothing of the app is open to them. */
  | { refused: AppView | undefined }

/**
 * What a place such as "documents/42" leads to. One that no view answers to leads to the first view
 * that is open, as does the app's bare address.
 */
export function landOn(groups: readonly ViewGroup[], place: string, allows: Access): Landing {
  const views = groups.flatMap((group) => group.views)
  const [key, ...path] = place.split('/')
  const ofRecords = place ? views.find(({ isForRecords }) => isForRecords) : undefined
  const named = views.find((view) => view.key === key) ?? ofRecords
  if (named && named.key !== key) path.unshift(key!)
  const first = views.find((view) => !view.isUnlisted && accessTo(view, allows) !== false)
  const view = named ?? first
  const access = view && accessTo(view, allows)
  if (!view || access === false) return { refused: view }
  const asked = named && view.tabs?.find((tab) => tab.key === path[0])
  const tabAccess = asked && allows(asked)
  if (access === undefined || (asked && tabAccess === undefined)) return 'waiting'
  const rest = asked ? path.slice(1) : path
  return {
    view,
    tab: tabAccess ? asked : view.tabs?.find((tab) => allows(tab)),
    // What was asked of another view or tab means nothing to this one.
    detail: named && (!asked || tabAccess) ? rest.join('/') : '',
  }
}
