/*
 * Two triggers for the same colour picker: a wide field that shows the colour with its text, and a
 * small swatch to stand among other controls. Both open ColorPickerPanel in a popover and pass
 * their remaining props on to it, so value and callbacks go straight to the panel. The triggers
 * hold no state and show whatever value they are given.
 */
import type { CSSProperties } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { readFilled } from '#lib/read.ts'
import { cssColor, formatColorText, parseColor } from '../elements/colors.ts'
import { ColorPickerPanel, type ColorPickerPanelProps } from './ColorPickerPanel.tsx'

/** Below a colour that lets something through. */
const checkers: CSSProperties = {
  backgroundImage: 'repeating-conic-gradient(#cbd5e1 0 25%, #ffffff 0 50%)',
  backgroundSize: '8px 8px',
}

/**
 * The checkers lie on the outer element and the colour on the inner one, so a translucent colour
 * lets them through and an opaque one hides them.
 */
const Swatch = ({ color, className }: { color: string; className: string }) => (
  <span
    className={cn('block shrink-0 overflow-hidden border border-foreground/15', className)}
    style={checkers}
  >
    <span className="block size-full" style={{ background: color }} />
  </span>
)

/** A colour with its text, over the whole width. */
export function ColorField({
  title = 'Color',
  defaultColor = '#000000',
  showAlpha = true,
  ...panel
}: ColorPickerPanelProps) {
  // Opaque black is the last resort, for a default that can't be read. The result is in turn the
  // fallback for the value itself.
  const usual = parseColor(defaultColor, { r: 0, g: 0, b: 0, a: 1 })
  const color = parseColor(panel.value, usual)
  // A colour that refers to a CSS variable has no fixed text to show. It is painted through
  // cssColor and labelled "Theme", while other colours show their text without opacity and add it
  // as a percentage: an alpha of 0.5 reads " · 50%".
  const isTheme = panel.value?.includes('var(')
  // title, defaultColor and showAlpha are taken out above for the trigger, so they have to be
  // handed to the panel by name. That way the panel starts from the default of this field and not
  // from its own.
  return (
    <Popover
      side="left"
      trigger={
        <button
          type="button"
          aria-label={`Pick ${title.toLowerCase()}`}
          className="flex h-9 w-full items-center gap-2 rounded-md border bg-field px-1.5 hover:bg-accent"
        >
          <Swatch
            color={isTheme ? cssColor(panel.value) : formatColorText(color)}
            className="size-6 rounded"
          />
          <span className="truncate font-mono text-xs">
            {isTheme ? 'Theme' : formatColorText({ ...color, a: 1 })}
            {showAlpha && color.a < 0.999 && ` · ${Math.round(color.a * 100)}%`}
          </span>
        </button>
      }
    >
      <ColorPickerPanel
        title={title}
        defaultColor={defaultColor}
        showAlpha={showAlpha}
        {...panel}
      />
    </Popover>
  )
}

interface InlineColorSwatchProps extends ColorPickerPanelProps {
  /**
   * In pixels, for both width and height.
   */
  size?: number
  shape?: 'square' | 'circle'
  /**
   * Names the button. Without it the title of the panel is used, then a general label.
   */
  ariaLabel?: string
  side?: 'top' | 'right' | 'bottom' | 'left'
  disabled?: boolean
}

/** A small colour among other things. */
export function InlineColorSwatch({
  size = 18,
  shape = 'square',
  ariaLabel,
  side = 'top',
  disabled,
  ...panel
}: InlineColorSwatchProps) {
  // An unfilled value gives way to the default colour, and blue stands in where neither yields a
  // usable one.
  const shown = cssColor(readFilled(panel.value) ?? panel.defaultColor, '#3b82f6')
  // Pointer presses stop at the button, so they don't also reach handlers of what surrounds it.
  // The circle is drawn as a ring of 2 pixels in the colour, the square as a filled swatch.
  return (
    <Popover
      side={side}
      align="center"
      trigger={
        <button
          type="button"
          disabled={disabled}
          aria-label={ariaLabel ?? panel.title ?? 'Pick color'}
          title={ariaLabel ?? panel.title}
          onPointerDown={(event) => event.stopPropagation()}
          className={cn(
            'shrink-0 transition-transform hover:scale-105 disabled:opacity-50',
            shape === 'circle' ? 'rounded-full' : 'rounded',
          )}
          style={
            shape === 'circle'
              ? { width: size, height: size, boxShadow: `inset 0 0 0 2px ${shown}` }
              : undefined
          }
        >
          {shape === 'square' && (
            <span className="block" style={{ width: size, height: size }}>
              <Swatch color={shown} className="size-full rounded" />
            </span>
          )}
        </button>
      }
    >
      <ColorPickerPanel {...panel} />
    </Popover>
  )
}
