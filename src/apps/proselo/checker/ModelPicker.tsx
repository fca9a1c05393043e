import { Gauge, Rabbit, Turtle } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type ProseloModel, proseloModels } from '#lib/writing/proselo.ts'

const speeds = {
  slow: { icon: Turtle, className: 'text-warning' },
  medium: { icon: Gauge, className: 'text-primary' },
  fast: { icon: Rabbit, className: 'text-success' },
}

function optionOf({ id, name, description, speed, disabled, comingSoon }: ProseloModel) {
  const { icon: Icon, className } = speeds[speed]
  return {
    value: id,
    label: name,
    icon: <Icon aria-label={speed} className={className} />,
    detail: (
      <span className="flex items-center gap-2 text-xs">
        {description}
        {comingSoon && <Badge>Coming Soon</Badge>}
      </span>
    ),
    disabled,
  }
}

const options = [
  {
    label: 'Orvane Models',
    options: proseloModels.filter(({ isPremium }) => isPremium).map(optionOf),
  },
  {
    label: 'Standard Models',
    options: proseloModels.filter(({ isPremium }) => !isPremium).map(optionOf),
  },
]

interface ModelPickerProps {
  value: string
  onChange: (value: string) => void
}

export const ModelPicker = ({ value, onChange }: ModelPickerProps) => (
  <Select
    aria-label="Model"
    options={options}
    value={value}
    onValueChange={onChange}
    // For a model that is gone: the usual one checks in its place.
    placeholder={proseloModels.some(({ id }) => id === value) ? 'Select model' : 'Gemini Flash'}
    className="w-44"
  />
)
