import { Slider as BaseSlider } from '@base-ui/react/slider'
import { cn } from './cn.ts'

interface SliderProps {
  value: number
  onValueChange: (value: number) => void
  /** Once, when the pointer lets go: the moment to save. */
  onValueCommitted?: (value: number) => void
  min?: number
  max?: number
  step?: number
  /** How the value is written beside the track and read aloud. */
  format?: Intl.NumberFormatOptions
  /** False where the value stands elsewhere on the screen. */
  showsValue?: boolean
  disabled?: boolean
  className?: string
  'aria-label'?: string
}

export function Slider({
  onValueChange,
  onValueCommitted,
  showsValue = true,
  className,
  'aria-label': label,
  ...props
}: SliderProps) {
  return (
    <BaseSlider.Root
      {...props}
      onValueChange={(value) => onValueChange(value)}
      onValueCommitted={(value) => onValueCommitted?.(value)}
      className={cn('flex w-full items-center gap-3 data-disabled:opacity-50', className)}
    >
      <BaseSlider.Control className="flex h-8 flex-1 touch-none select-none items-center">
        <BaseSlider.Track className="h-1 w-full rounded-full bg-input/50">
          <BaseSlider.Indicator className="rounded-full bg-primary" />
          <BaseSlider.Thumb
            aria-label={label}
            className="finger-room size-4 rounded-full border border-input bg-white shadow-raised transition-colors hover:border-primary has-focus-visible:outline-2 has-focus-visible:outline-ring has-focus-visible:outline-offset-2"
          />
        </BaseSlider.Track>
      </BaseSlider.Control>
      {showsValue && <BaseSlider.Value className="min-w-10 text-right tabular-nums" />}
    </BaseSlider.Root>
  )
}
