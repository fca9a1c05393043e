import { Slider } from '#core/ui/Slider.tsx'

interface PercentSliderProps {
  label: string
  value: number
  onValueChange: (value: number) => void
}

export function PercentSlider({ label, ...props }: PercentSliderProps) {
  return (
    <div className="flex items-center gap-4">
      <span aria-hidden>{label}</span>
      <Slider {...props} aria-label={label} step={5} format={{ style: 'unit', unit: 'percent' }} />
    </div>
  )
}
