import { Gauge, Rabbit, Turtle } from 'lucide-react'
import { useAiModels } from '#core/ai/useAiReady.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Select } from '#core/ui/Select.tsx'
import { modelLabel } from '#lib/ai/services.ts'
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

/** Services may leave out who makes a model. */
const isSame = (name: string, id: string) => name === id || name === id.split('/').at(-1)

/** The models that can answer, those without a description of ours by their own names. */
function optionsOf(names: readonly string[]) {
  const usual = proseloModels.filter(({ isPremium }) => !isPremium)
  const known = usual.filter(({ id }) => names.some((name) => isSame(name, id)))
  const others = names.filter((name) => !usual.some(({ id }) => isSame(name, id)))
  return [
    {
      label: 'Orvane Models',
      options: proseloModels.filter(({ isPremium }) => isPremium).map(optionOf),
    },
    {
      label: 'Standard Models',
      options:
        names.length > 0
          ? [
              ...known.map(optionOf),
              ...others.map((name) => ({ value: name, label: modelLabel(name) })),
            ]
          : usual.map(optionOf),
    },
  ]
}

interface ModelPickerProps {
  value: string
  onChange: (value: string) => void
}

export function ModelPicker({ value, onChange }: ModelPickerProps) {
  const names = useAiModels()
  const options = optionsOf(names)
  const usual = options[1]!.options.find(({ value: id }) => names[0] && isSame(names[0], id))
  return (
    <Select
      aria-label="Model"
      options={options}
      value={value}
      onValueChange={onChange}
      // For a model that isn't set up: the usual one checks in its place.
      placeholder={usual?.label ?? 'Gemini Flash'}
      className="w-44"
    />
  )
}
