/*
 * Draws the toolbar at the foot of the board and turns presses into changes of the board's
 * control. Taking a tool only sets its id on board.tool, and the buttons light up by following
 * that same value, so a tool changed elsewhere shows here too. Pictures and the dialog for many
 * notes start their work directly and leave the tool as it is. For the pen and the marker a second
 * bar appears, which writes to the device's settings.
 */
import { Grid2x2Plus, Image, Lock, LockOpen } from 'lucide-react'
import { useRef, useState } from 'react'
import { useDeviceRecord } from '#core/data/deviceRecord.ts'
import { useValue } from '#core/stage/value.ts'
import { ColorSwatch } from '#core/ui/AdvancedColorPicker.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Separator } from '#core/ui/Separator.tsx'
import { Slider } from '#core/ui/Slider.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useToastsAbove } from '#core/ui/useToastsAbove.ts'
import { cssColor } from '../elements/colors.ts'
import { useBoard } from './boardContext.ts'
import { boardSettings, changeSettings } from './boardSettings.ts'
import { addPictures } from './pictures.ts'
import { RapidStickyDialog } from './RapidStickyDialog.tsx'
import { ToolCategoryMenu } from './ToolCategoryMenu.tsx'
import { type BoardTool, mainTools, optionalTools, shapeTools, widgetTools } from './tools.ts'

interface ToolButtonProps {
  tool: BoardTool
  isActive: boolean
  onClick: () => void
}

/**
 * The hover class repeats the tint, so that an active button keeps its look under the pointer.
 */
export const toolLook = (isActive: boolean) =>
  cn(isActive && 'bg-primary-tint text-primary hover:bg-primary-tint')

/**
 * A tool with a shortcut shows it in capitals after its name: label "Pen" and key "p" give "Pen
 * (P)".
 */
export const ToolButton = ({ tool, isActive, onClick }: ToolButtonProps) => (
  <IconButton
    icon={tool.icon}
    label={tool.key ? `${tool.label} (${tool.key.toUpperCase()})` : tool.label}
    aria-pressed={isActive}
    side="top"
    className={toolLook(isActive)}
    onClick={onClick}
  />
)

/** What is drawn and put on the board. */
export function BoardToolbar() {
  const board = useBoard()
  const active = useValue(board.tool)
  const isLocked = useValue(board.isToolLocked)
  const { tools: switches } = useDeviceRecord(boardSettings)
  const [isRapid, setRapid] = useState(false)
  const file = useRef<HTMLInputElement>(null)
  const bar = useRef<HTMLDivElement>(null)
  useToastsAbove(bar)
  const take = (id: string) => board.tool.set(id)
  // The device's choice goes before the tool's own default, by the same rule as in the settings
  // popover, so bar and switches agree.
  const shown = optionalTools.filter(({ id, isOn }) => switches[id] ?? isOn)
  const button = (tool: BoardTool) => (
    <ToolButton
      key={tool.id}
      tool={tool}
      isActive={active === tool.id}
      onClick={() => take(tool.id)}
    />
  )
  return (
    <div className="pointer-events-none absolute inset-x-2 bottom-3 z-20 flex flex-col items-center gap-2">
      {(active === 'pen' || active === 'marker') && <PenSettings />}
      <div
        ref={bar}
        role="toolbar"
        aria-label="Tools"
        className="pointer-events-auto flex max-w-full items-center gap-0.5 overflow-x-auto rounded-xl border bg-popover p-1 shadow-popover"
      >
        {mainTools.map(button)}
        <ToolCategoryMenu category={shapeTools} activeTool={active} onToolChange={take} />
        <ToolCategoryMenu category={widgetTools} activeTool={active} onToolChange={take} />
        <IconButton icon={Image} label="Picture" side="top" onClick={() => file.current?.click()} />
        <IconButton
          icon={Grid2x2Plus}
          label="Many notes at once"
          side="top"
          onClick={() => setRapid(true)}
        />
        <Separator orientation="vertical" className="mx-1 h-5" />
        {shown.map(button)}
        <IconButton
          icon={isLocked ? Lock : LockOpen}
          label={isLocked ? 'Keep the tool in hand: on (⇧Q)' : 'Keep the tool in hand (⇧Q)'}
          aria-pressed={isLocked}
          side="top"
          className={toolLook(isLocked)}
          onClick={() => board.isToolLocked.set(!isLocked)}
        />
      </div>
      <input
        ref={file}
        type="file"
        hidden
        multiple
        accept="image/*"
        onChange={({ target }) => {
          // The files are copied into an array before the input is emptied, as its own list does
          // not outlast that.
          void addPictures(board, [...(target.files ?? [])], board.stage.view.middle())
          // Without this, choosing the same picture again would give no change event.
          target.value = ''
        }}
      />
      <RapidStickyDialog open={isRapid} onClose={() => setRapid(false)} />
    </div>
  )
}

/**
 * The first ink is a theme variable and is stored as written, so it follows the theme. The mark
 * for the chosen one compares these stored strings and not the resolved colours.
 */
const inks = [
  'hsl(var(--foreground))',
  '#ef4444',
  '#f59e0b',
  '#22c55e',
  '#3b82f6',
  '#8b5cf6',
  '#ec4899',
]

/**
 * The pen and the marker share these settings: a width set for one is the width of the other.
 */
function PenSettings() {
  const { pen } = useDeviceRecord(boardSettings)
  // The whole pen is written each time. With width 4 and tidy shapes on, change({ width: 8 })
  // keeps the colour and the tidying.
  const change = (next: Partial<typeof pen>) => changeSettings({ pen: { ...pen, ...next } })
  return (
    <div className="pointer-events-auto flex items-center gap-3 rounded-xl border bg-popover px-3 py-1.5 shadow-popover">
      <div className="flex gap-1.5">
        {inks.map((color) => (
          <ColorSwatch
            key={color}
            color={cssColor(color)}
            isSelected={pen.color === color}
            onClick={() => change({ color })}
          />
        ))}
      </div>
      <Slider
        aria-label="Width of the pen"
        min={1}
        max={20}
        value={pen.width}
        onValueChange={(width) => change({ width })}
        className="w-32"
      />
      <Switch
        label="Tidy shapes"
        checked={pen.isTidy}
        onCheckedChange={(isTidy) => change({ isTidy })}
      />
    </div>
  )
}
