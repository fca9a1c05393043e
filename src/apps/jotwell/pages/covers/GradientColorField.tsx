import { useState } from 'react'
import { HslSliders } from '#core/ui/HslSliders.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { normalizeHex } from '#core/ui/pickerColors.ts'
import { colorPresets, normalizeColor } from './gradientCover.ts'

interface GradientColorFieldProps {
  label: string
  color: string
  onChange: (color: string) => void
}

export function GradientColorField({ label, color, onChange }: GradientColorFieldProps) {
  const change = (typed: string) => onChange(normalizeColor(typed, color))
  return (
    <div className="flex flex-col gap-1.5">
      <span className="font-medium">{label}</span>
      <div className="flex items-center gap-2">
        <Popover
          className="flex w-64 flex-col gap-3"
          trigger={
            <button
              type="button"
              aria-label={`${label} color`}
              style={{ background: color }}
              className="size-8 shrink-0 rounded-md border"
            />
          }
        >
          <HslSliders color={normalizeHex(color.slice(0, 7))} onChange={change} />
          <div className="flex items-center gap-1.5">
            <span aria-hidden className="text-muted-foreground">
              #
            </span>
            <HexInput label={`${label} digits`} value={color.slice(1)} onChange={change} />
          </div>
          <div className="grid grid-cols-10 gap-1">
            {colorPresets.map((preset) => (
              <button
                key={preset}
                type="button"
                aria-label={`Preset ${preset}`}
                onClick={() => change(preset)}
                style={{ background: preset }}
                className="aspect-square rounded-sm border"
              />
            ))}
          </div>
        </Popover>
        <HexInput label={`${label} hex`} value={color} onChange={change} />
      </div>
    </div>
  )
}

interface HexInputProps {
  label: string
  value: string
  onChange: (typed: string) => void
}

/** Takes a colour once it is whole; until then it shows what is typed. */
function HexInput({ label, value, onChange }: HexInputProps) {
  const [typed, setTyped] = useState<string>()
  return (
    <Input
      aria-label={label}
      value={typed ?? value}
      onValueChange={(text) => {
        setTyped(text)
        if (/^#?([0-9a-f]{6}|[0-9a-f]{8})$/i.test(text.trim())) onChange(text)
      }}
      onBlur={() => {
        if (typed !== undefined) onChange(typed)
        setTyped(undefined)
      }}
      className="font-mono"
    />
  )
}
