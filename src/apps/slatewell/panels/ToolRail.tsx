/*
 * Draws the vertical rail of buttons that open a board's panels. A fixed list gives each panel its
 * icon, label and group, and the device's settings and the right to edit thin it out before it is
 * drawn. The rail doesn't keep the active panel itself: the parent names it and receives the id of
 * each press.
 */
import {
  Camera,
  LayoutDashboard,
  LayoutTemplate,
  type LucideIcon,
  MessageSquare,
  Shapes,
  SlidersHorizontal,
} from 'lucide-react'
import { Fragment } from 'react'
import { useDeviceRecord } from '#core/data/deviceRecord.ts'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { boardSettings } from '../board/boardSettings.ts'

export type PanelId =
  'properties' | 'shapes' | 'templates' | 'autoLayout' | 'comments' | 'snapshots'

const tools: readonly {
  id: PanelId
  icon: LucideIcon
  label: string
  /**
   * A dividing line is drawn where two shown neighbours differ in this, so tools of one group have
   * to stand together in the list.
   */
  group: string
  /**
   * Keeps the tool for people who can't edit; without it only editors see the tool.
   */
  isForAll?: boolean
}[] = [
  { id: 'properties', icon: SlidersHorizontal, label: 'Properties', group: 'element' },
  { id: 'autoLayout', icon: LayoutDashboard, label: 'Auto layout', group: 'element' },
  { id: 'shapes', icon: Shapes, label: 'Shape library', group: 'add' },
  { id: 'templates', icon: LayoutTemplate, label: 'Templates', group: 'add' },
  { id: 'comments', icon: MessageSquare, label: 'Comments', group: 'board', isForAll: true },
  { id: 'snapshots', icon: Camera, label: 'Snapshots', group: 'board' },
]

interface ToolRailProps {
  activeTool: PanelId | undefined
  onToolToggle: (id: PanelId) => void
  /**
   * Below two, Auto layout is disabled; the other tools don't depend on it.
   */
  elementCount: number
  canEdit: boolean
}

/** The panels of a board. */
export function ToolRail({ activeTool, onToolToggle, elementCount, canEdit }: ToolRailProps) {
  const { panels } = useDeviceRecord(boardSettings)
  // A panel without a stored setting is shown, as only an explicit false hides it.
  const shown = tools.filter(({ id, isForAll }) => panels[id] !== false && (canEdit || isForAll))
  if (!shown.length) return null
  return (
    <div
      role="toolbar"
      aria-label="Panels"
      aria-orientation="vertical"
      className="absolute top-3 right-3 z-20 flex flex-col gap-0.5 rounded-xl border bg-popover p-1 shadow-popover"
    >
      {shown.map(({ id, icon, label, group }, i) => (
        <Fragment key={id}>
          {i > 0 && shown[i - 1]!.group !== group && <hr className="mx-1.5 my-1" />}
          <IconButton
            icon={icon}
            label={label}
            side="left"
            aria-pressed={activeTool === id}
            disabled={id === 'autoLayout' && elementCount < 2}
            className={cn(activeTool === id && 'bg-primary-tint text-primary')}
            onClick={() => onToolToggle(id)}
          />
        </Fragment>
      ))}
    </div>
  )
}
