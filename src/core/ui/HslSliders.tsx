import { useState } from 'react'
import { hexToHsl, hslToHex } from './pickerColors.ts'
import { Slider } from './Slider.tsx'

interface HslSlidersProps {
  /** Six digits, written large. */
  color: string
  onChange: (color: string) => void
  /** Once a slider is let go. */
  onDone?: (color: string) => void
  className?: string
}

/** Hue, saturation and lightness by themselves. A grey has no hue, so they are kept here while they move. */
export function HslSliders({ color, onChange, onDone, className }: HslSlidersProps) {
  const [parts, setParts] = useState(() => hexToHsl(color))
  const shown = hslToHex(parts.h, parts.s, parts.l) === color ? parts : hexToHsl(color)
  const sliders = [
    { part: 'h', label: 'Hue', max: 359 },
    { part: 's', label: 'Saturation', max: 100 },
    { part: 'l', label: 'Lightness', max: 100 },
  ] as const
  return (
    <div className={className}>
      {sliders.map(({ part, label, max }) => (
        <div key={part} className="grid grid-cols-[4.5rem_1fr] items-center text-xs">
          <span className="text-muted-foreground">{label}</span>
          <Slider
            aria-label={label}
            max={max}
            value={shown[part]}
            onValueChange={(value) => {
              const next = { ...shown, [part]: value }
              setParts(next)
              onChange(hslToHex(next.h, next.s, next.l))
            }}
            onValueCommitted={(value) => {
              const next = { ...shown, [part]: value }
              onDone?.(hslToHex(next.h, next.s, next.l))
            }}
          />
        </div>
      ))}
    </div>
  )
}
