import { Radio } from '@base-ui/react/radio'
import { RadioGroup } from '@base-ui/react/radio-group'
import { IconDisplay } from '#core/icons/IconDisplay.tsx'

const colorNames: Record<string, string> = {
  'hsl(220, 70%, 55%)': 'Blue',
  'hsl(160, 60%, 45%)': 'Green',
  'hsl(280, 65%, 55%)': 'Purple',
  'hsl(20, 80%, 55%)': 'Orange',
  'hsl(340, 70%, 55%)': 'Pink',
  'hsl(45, 80%, 50%)': 'Yellow',
  'hsl(190, 70%, 45%)': 'Teal',
  'hsl(120, 50%, 45%)': 'Leaf green',
  'hsl(0, 0%, 50%)': 'Gray',
}

interface SwatchChoiceProps {
  options: string[]
  value: string
  onChange: (value: string) => void
}

const swatchClass =
  'flex size-7 items-center justify-center rounded-md data-checked:ring-2 data-checked:ring-ring data-checked:ring-offset-2 data-checked:ring-offset-popover'

export function ColorChoice({ options, value, onChange }: SwatchChoiceProps) {
  return (
    <RadioGroup
      aria-label="Color"
      value={value}
      onValueChange={onChange}
      className="flex flex-wrap gap-1.5"
    >
      {options.map((color) => (
        <Radio.Root
          key={color}
          value={color}
          aria-label={colorNames[color] ?? color}
          style={{ background: color }}
          className={swatchClass}
        />
      ))}
    </RadioGroup>
  )
}

export function IconChoice({ options, value, onChange }: SwatchChoiceProps) {
  return (
    <RadioGroup
      aria-label="Icon"
      value={value}
      onValueChange={onChange}
      className="flex flex-wrap gap-1.5"
    >
      {options.map((icon) => (
        <Radio.Root
          key={icon}
          value={icon}
          aria-label={icon.replaceAll('-', ' ').replace(/ \d$/, '')}
          className={`${swatchClass} bg-accent text-muted-foreground data-checked:text-foreground`}
        >
          <IconDisplay icon={icon} />
        </Radio.Root>
      ))}
    </RadioGroup>
  )
}
