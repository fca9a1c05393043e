import { Settings } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { sum } from '#lib/number.ts'
import { readObject } from '#lib/read.ts'
import type { AppView, ViewGroup } from './appViews.ts'
import { NavItem } from './NavItem.tsx'
import type { Pending } from './PendingCount.tsx'
import { Sidebar, SidebarGroup } from './Sidebar.tsx'
import { useStoredValue } from './useStoredValue.ts'

interface AppSidebarProps {
  appId: string
  groups: readonly ViewGroup[]
  /** The key of the view in front. */
  current: string
  badges: Partial<Record<string, Pending>>
  hasSettings: boolean
  /** A view's address; none where the app keeps its place to itself. */
  addressOf: (place: string) => string | undefined
  /** Told of every press; only what has no address is opened by it. */
  onChoose: (place: string) => void
  isCollapsed?: boolean
  top?: ReactNode
  tree?: ReactNode
}

/** An app's views in their groups, and its own tree below them. */
export function AppSidebar({
  appId,
  groups,
  current,
  badges,
  hasSettings,
  addressOf,
  onChoose,
  isCollapsed,
  top,
  tree,
}: AppSidebarProps) {
  /** The groups that were folded away on this device. */
  const [folded, setFolded] = useStoredValue(`${appId}-folded-groups`, readObject)

  /** The groups that people have been in since the app was opened: none folds while they look at it. */
  const [visited, setVisited] = useState<readonly (string | undefined)[]>([])
  const here = groups.find(({ views }) => views.some(({ key }) => key === current))
  if (here && !visited.includes(here.label)) setVisited([...visited, here.label])

  const item = ({
    key,
    label,
    icon,
    screen,
    tabs,
  }: Pick<AppView, 'key' | 'label' | 'icon' | 'screen' | 'tabs'>) => (
    <NavItem
      key={key}
      icon={icon}
      isCurrent={key === current}
      to={addressOf(key)}
      onClick={() => onChoose(key)}
      // Its code is there by the time that somebody presses.
      onNear={() => (screen ?? tabs?.[0]?.screen)?.preload?.()}
      pending={badges[key]}
      isCollapsed={isCollapsed}
      tour={`${appId}-nav-${key}`}
    >
      {label}
    </NavItem>
  )

  /** Settings stand at the foot of every app, also where they are one of its views. */
  const settings = hasSettings
    ? { key: 'settings', label: 'Settings', icon: Settings }
    : groups
        .flatMap(({ views }) => views)
        .find(({ key, isUnlisted }) => key === 'settings' && !isUnlisted)

  return (
    <Sidebar top={!isCollapsed && top} foot={settings && item(settings)} isCollapsed={isCollapsed}>
      {groups.map(({ label, startsFolded = false, views }, at) => {
        const listed = views.filter(({ key, isUnlisted }) => !isUnlisted && key !== 'settings')
        const items = listed.map(item)
        if (items.length === 0) return null
        if (!label || isCollapsed) {
          return (
            <div key={label ?? at} className="not-first:mt-2">
              {items}
            </div>
          )
        }
        const isFolded = folded[label] ?? (startsFolded && !visited.includes(label))
        const waiting = listed.map(({ key }) => badges[key] ?? { count: 0 })
        return (
          <SidebarGroup
            key={label}
            label={label}
            isOpen={isFolded !== true}
            onToggle={() => setFolded({ ...folded, [label]: isFolded !== true })}
            pending={{
              count: sum(waiting.map(({ count }) => count)),
              urgent: waiting.some(({ urgent }) => urgent),
            }}
          >
            {items}
          </SidebarGroup>
        )
      })}
      {!isCollapsed && tree}
    </Sidebar>
  )
}
