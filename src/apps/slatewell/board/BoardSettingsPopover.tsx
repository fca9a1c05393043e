/*
 * Shows the settings of a board in a popover and writes each change at once, without a button to
 * save. They go two ways: grid, rulers, transition, tools and panels are kept on the device
 * through changeSettings, while the hand-drawn look and the background are changed on the board
 * itself, for everybody, and appear only for those who can edit. The switches keep no state of
 * their own but show what the device record and the board's lists hold.
 */
import { Settings2 } from 'lucide-react'
import { useDeviceRecord } from '#core/data/deviceRecord.ts'
import { slideTransitions } from '#core/stage/slideTransition.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Separator } from '#core/ui/Separator.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { capitalize } from '#lib/text.ts'
import { InlineColorSwatch } from '../colorPicker/ColorField.tsx'
import { useBoard } from './boardContext.ts'
import { boardSettings, changeSettings } from './boardSettings.ts'
import { optionalTools } from './tools.ts'

/**
 * The keys are what the device record stores, so a renamed key would lose the choice made under
 * the old one. Labels can change freely.
 */
const panelOptions = [
  { key: 'properties', label: 'Properties' },
  { key: 'shapes', label: 'Shape library' },
  { key: 'templates', label: 'Templates' },
  { key: 'autoLayout', label: 'Auto layout' },
  { key: 'comments', label: 'Comments' },
  { key: 'snapshots', label: 'Snapshots' },
]

/** Which tools and panels are at hand on this device. */
export function BoardSettingsPopover() {
  // Tools and panels hold only what was switched at some time. A missing entry falls back to the
  // tool's isOn, or to true for a panel, while a stored false stays false because ?? passes over
  // only null and undefined. Each change spreads the old entries first, or switching one tool
  // would drop the choices for the rest.
  const { tools, panels, hasRulers, hasGrid, transition } = useDeviceRecord(boardSettings)
  const board = useBoard()
  const { board: row, canEdit, changeBoard } = board.lists()
  // A transparent background is stored as null, for which the board screen falls back to the
  // background of the theme.
  return (
    <Popover
      title="Board Settings"
      align="end"
      className="max-h-[70vh] w-72 overflow-y-auto"
      trigger={<IconButton icon={Settings2} label="Board Settings" />}
    >
      <div className="flex flex-col gap-3">
        <Switch
          label="Grid"
          checked={hasGrid}
          onCheckedChange={(next) => changeSettings({ hasGrid: next })}
        />
        <Switch
          label="Rulers"
          checked={hasRulers}
          onCheckedChange={(next) => changeSettings({ hasRulers: next })}
        />
        {canEdit && (
          <Switch
            label="Drawn by hand"
            description="For everybody who sees this board"
            checked={row.is_sketchy}
            onCheckedChange={(is_sketchy) => changeBoard({ is_sketchy })}
          />
        )}
        {canEdit && (
          <div className="flex items-center justify-between">
            Background
            <InlineColorSwatch
              ariaLabel="Background of the board"
              value={row.background}
              defaultColor="#ffffff"
              canBeNone
              onChange={(color) =>
                changeBoard({ background: color === 'transparent' ? null : color })
              }
            />
          </div>
        )}
        <div className="flex items-center justify-between">
          Frames change by
          <Select
            aria-label="How frames change when presenting"
            size="sm"
            className="w-28"
            value={transition}
            options={slideTransitions.map((value) => ({ value, label: capitalize(value) }))}
            onValueChange={(next) => changeSettings({ transition: next })}
          />
        </div>
        <Separator />
        <div>
          <h3 className="font-medium">Toolbar Tools</h3>
          <p className="text-muted-foreground text-xs">Enable optional tools in the main toolbar</p>
        </div>
        {optionalTools.map(({ id, label, description, isOn }) => (
          <Switch
            key={id}
            label={label}
            description={description}
            checked={tools[id] ?? isOn}
            onCheckedChange={(next) => changeSettings({ tools: { ...tools, [id]: next } })}
          />
        ))}
        <Separator />
        <h3 className="font-medium">Side Panels</h3>
        {panelOptions.map(({ key, label }) => (
          <Switch
            key={key}
            label={label}
            checked={panels[key] ?? true}
            onCheckedChange={(next) => changeSettings({ panels: { ...panels, [key]: next } })}
          />
        ))}
      </div>
    </Popover>
  )
}
