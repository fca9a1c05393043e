/*
 * Offers small controls for text style that leave the style itself to their caller: each takes the
 * current value and reports a press or a new value. The size menu lists named sizes and ends in a
 * number field, and the stepper puts the same menu between two buttons. Typed and stepped sizes
 * pass through one clamp and so keep to one range. The field alone holds a draft, which becomes a
 * size on blur or Enter.
 */
import {
  AlignCenter,
  AlignLeft,
  AlignRight,
  Check,
  ChevronDown,
  type LucideIcon,
  Minus,
  Plus,
} from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Popover } from '#core/ui/Popover.tsx'

interface ToolbarToggleProps {
  active: boolean
  label: string
  icon: LucideIcon
  onClick: () => void
}

/**
 * The state is given twice, as aria-pressed for screen readers and as a tint for the eye.
 */
export const ToolbarToggle = ({ active, label, icon, onClick }: ToolbarToggleProps) => (
  <IconButton
    icon={icon}
    label={label}
    size="icon-sm"
    side="bottom"
    aria-pressed={active}
    className={cn(active && 'bg-primary-tint text-primary')}
    onClick={onClick}
  />
)

const sizes = [
  { value: 10, full: 'Tiny' },
  { value: 13, full: 'Small' },
  { value: 16, full: 'Medium' },
  { value: 24, full: 'Large' },
  { value: 36, full: 'Huge' },
  { value: 64, full: 'Poster' },
]
/**
 * Also sets the min and max of the number field, so its arrows and the clamp agree.
 */
const range = { least: 6, most: 300 }
/**
 * 2 becomes 6, 500 becomes 300 and 24 stays. NaN would pass straight through, so it has to be
 * caught before this.
 */
const within = (size: number) => Math.min(range.most, Math.max(range.least, size))

interface FontSizeMenuProps {
  currentSize: number
  onChange: (size: number) => void
}

export function FontSizeMenu({ currentSize, onChange }: FontSizeMenuProps) {
  // Held here so that choosing a named size can close the popover; applying a custom size doesn't
  // close it.
  const [isOpen, setOpen] = useState(false)
  // Needs an exact match: 13 reads "Small" on the button, while 14 has no name and is shown as the
  // number.
  const current = sizes.find(({ value }) => value === currentSize)
  return (
    <Popover
      open={isOpen}
      onOpenChange={setOpen}
      className="w-40 p-1"
      trigger={
        <button
          type="button"
          aria-label="Font size"
          title="Font size"
          className="flex h-7 items-center gap-1 rounded-md px-2 hover:bg-accent"
        >
          {current?.full ?? currentSize}
          <ChevronDown aria-hidden className="size-3" />
        </button>
      }
    >
      {sizes.map(({ value, full }) => (
        <button
          key={value}
          type="button"
          className="flex w-full items-center rounded px-2 py-1 hover:bg-accent"
          onClick={() => {
            onChange(value)
            setOpen(false)
          }}
        >
          {full}
          <span className="ml-2 text-muted-foreground text-xs">{value}</span>
          {value === currentSize && <Check aria-hidden className="ml-auto size-3.5" />}
        </button>
      ))}
      <CustomSize currentSize={currentSize} onChange={onChange} />
    </Popover>
  )
}

/** One more or one less, or any size from the menu between them. */
export const FontSizeStepper = ({ currentSize, onChange }: FontSizeMenuProps) => (
  <div className="flex items-center gap-1">
    <IconButton
      icon={Minus}
      label="Decrease font size"
      size="icon-sm"
      onClick={() => onChange(within(currentSize - 1))}
    />
    <FontSizeMenu currentSize={currentSize} onChange={onChange} />
    <IconButton
      icon={Plus}
      label="Increase font size"
      size="icon-sm"
      onClick={() => onChange(within(currentSize + 1))}
    />
  </div>
)

function CustomSize({ currentSize, onChange }: FontSizeMenuProps) {
  // Kept as text, so the field can be empty or half typed without a change to the style.
  const [text, setText] = useState(String(currentSize))
  // Brings the field into line when the size changes elsewhere, and drops a draft that wasn't
  // applied.
  useEffect(() => setText(String(currentSize)), [currentSize])
  // parseInt cuts off a fraction, so 18.7 becomes 18. Text without a number, such as an empty
  // field, falls back to the current size.
  const apply = () => {
    const typed = Number.parseInt(text, 10)
    const size = Number.isNaN(typed) ? currentSize : within(typed)
    // Needed even when nothing is reported: with a size of 300 and 999 typed, the clamped size
    // equals the current one, the effect above doesn't run, and the field would go on showing 999.
    setText(String(size))
    // Enter and the later blur both apply. Once the new size has come back as currentSize, the
    // second one reports nothing.
    if (size !== currentSize) onChange(size)
  }
  return (
    <input
      type="number"
      aria-label="Custom font size"
      min={range.least}
      max={range.most}
      value={text}
      onChange={({ target }) => setText(target.value)}
      onBlur={apply}
      onKeyDown={(event) => {
        // Keeps typed keys from the handlers of the components around the field.
        event.stopPropagation()
        if (event.key === 'Enter') apply()
      }}
      className="mt-1 h-7 w-full rounded border bg-field px-2"
    />
  )
}

const alignments = [
  { value: 'left', label: 'Align left', icon: AlignLeft },
  { value: 'center', label: 'Align center', icon: AlignCenter },
  { value: 'right', label: 'Align right', icon: AlignRight },
] as const

interface TextAlignMenuProps {
  currentAlign: string
  onChange: (align: string) => void
}

export function TextAlignMenu({ currentAlign, onChange }: TextAlignMenuProps) {
  // An unknown value shows the left icon on the button, but no entry gets the check mark, as that
  // compares with currentAlign itself.
  const current = alignments.find(({ value }) => value === currentAlign) ?? alignments[0]
  return (
    <DropdownMenu
      trigger={
        <IconButton icon={current.icon} label="Text alignment" size="icon-sm" side="bottom" />
      }
    >
      {alignments.map(({ value, label, icon }) => (
        <MenuItem key={value} icon={icon} onClick={() => onChange(value)}>
          {label}
          {value === currentAlign && (
            <Check aria-hidden className="ml-auto size-3.5 text-primary" />
          )}
        </MenuItem>
      ))}
    </DropdownMenu>
  )
}
