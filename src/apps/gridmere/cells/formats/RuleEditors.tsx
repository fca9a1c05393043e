import { type ReactNode, useEffect, useRef, useState } from 'react'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import {
  type ColorScaleConfig,
  colorScalePresets,
  type DataBarConfig,
  dataBarColors,
  type HighlightConfig,
  highlightPresets,
  type IconSetConfig,
  iconSets,
} from '#lib/databases/formatChoices.ts'

interface EditorProps<Config> {
  config: Config
  onChange: (config: Config) => void
}

const css = (triple: string) => `hsl(${triple})`

interface ChoiceProps {
  label: string
  isChosen: boolean
  className?: string
  style?: React.CSSProperties
  onClick: () => void
  children?: ReactNode
}

const Choice = ({ label, isChosen, className, children, ...props }: ChoiceProps) => (
  <button
    {...props}
    type="button"
    aria-label={label}
    title={label}
    aria-pressed={isChosen}
    className={cn(
      'h-7 rounded-md border text-xs',
      isChosen && 'border-transparent ring-2 ring-primary',
      className,
    )}
  >
    {children}
  </button>
)

const wordsOf = (key: string) =>
  key
    .replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`)
    .replace(/^./, (letter) => letter.toUpperCase())

export function ColorScaleEditor({ config, onChange }: EditorProps<ColorScaleConfig>) {
  const held = JSON.stringify(config, Object.keys(config).sort())
  return (
    <fieldset className="flex flex-col gap-1.5">
      <legend className="mb-1.5 font-medium text-sm">Presets</legend>
      <div className="grid grid-cols-2 gap-2">
        {Object.entries(colorScalePresets).map(([name, preset]) => {
          const { minColor, midColor, maxColor } = preset
          const colors = [minColor, midColor, maxColor].flatMap((each) => (each ? css(each) : []))
          return (
            <Choice
              key={name}
              label={wordsOf(name)}
              isChosen={JSON.stringify(preset, Object.keys(preset).sort()) === held}
              style={{ background: `linear-gradient(to right, ${colors.join(', ')})` }}
              onClick={() => onChange({ ...preset })}
            />
          )
        })}
      </div>
    </fieldset>
  )
}

export function DataBarEditor({ config, onChange }: EditorProps<DataBarConfig>) {
  return (
    <>
      <fieldset>
        <legend className="mb-1.5 font-medium text-sm">Color</legend>
        <div className="flex gap-2">
          {dataBarColors.map(({ name, fillColor, backgroundColor }) => (
            <Choice
              key={name}
              label={name}
              isChosen={config.fillColor === fillColor}
              style={{ background: css(fillColor) }}
              onClick={() => onChange({ ...config, fillColor, backgroundColor })}
              className="w-7"
            />
          ))}
        </div>
      </fieldset>
      <Switch
        label="Show value"
        checked={config.showValue}
        onCheckedChange={(showValue) => onChange({ ...config, showValue })}
      />
    </>
  )
}

export function IconSetEditor({ config, onChange }: EditorProps<IconSetConfig>) {
  const options = Object.entries(iconSets).map(([name, icons]) => ({
    value: name,
    label: `${icons.join(' ')}  ${wordsOf(name.replace(/\d+$/, ''))}`,
  }))
  return (
    <>
      <Field label="Icon Set">
        <Select
          value={config.iconSet}
          options={options}
          onValueChange={(iconSet) => {
            // One threshold for each icon but the last, evenly over the column.
            const count = iconSets[iconSet]!.length
            const thresholds = Array.from({ length: count - 1 }, (_, index) => ({
              operator: '>=',
              type: 'percent',
              value: Math.round((100 * (count - 1 - index)) / count),
            }))
            onChange({ ...config, iconSet, thresholds })
          }}
        />
      </Field>
      <Switch
        label="Show icon only"
        checked={config.showIconOnly}
        onCheckedChange={(showIconOnly) => onChange({ ...config, showIconOnly })}
      />
      <Switch
        label="Reverse icons"
        checked={config.reverseIcons}
        onCheckedChange={(reverseIcons) => onChange({ ...config, reverseIcons })}
      />
    </>
  )
}

const conditions: Record<string, string> = {
  greaterThan: 'Greater than',
  lessThan: 'Less than',
  equalTo: 'Equal to',
  notEqualTo: 'Not equal to',
  between: 'Between',
  notBetween: 'Not between',
  contains: 'Contains',
  notContains: 'Does not contain',
  startsWith: 'Starts with',
  endsWith: 'Ends with',
  isEmpty: 'Is empty',
  isNotEmpty: 'Is not empty',
  aboveAverage: 'Above average',
  belowAverage: 'Below average',
  top10: 'Top 10',
  bottom10: 'Bottom 10',
  duplicates: 'Duplicates',
  unique: 'Unique',
}

const withoutValue = new Set([
  'isEmpty',
  'isNotEmpty',
  'top10',
  'bottom10',
  'aboveAverage',
  'belowAverage',
  'duplicates',
  'unique',
])

/** Conditions that compare figures; the others take texts as well. */
const numeric = new Set(['greaterThan', 'lessThan', 'between', 'notBetween'])

export function HighlightEditor({ config, onChange }: EditorProps<HighlightConfig>) {
  const { condition } = config
  const isRange = condition === 'between' || condition === 'notBetween'
  return (
    <>
      <Field label="Condition">
        <Select
          value={condition}
          onValueChange={(next) => onChange({ ...config, condition: next })}
          options={Object.entries(conditions).map(([value, label]) => ({ value, label }))}
        />
      </Field>
      {!withoutValue.has(condition) && (
        <Field label="Value">
          <div className="flex items-center gap-2">
            <TypedValue
              key={String(numeric.has(condition))}
              label="Value"
              isNumber={numeric.has(condition)}
              value={config.value1}
              onChange={(value1) => onChange({ ...config, value1 })}
            />
            {isRange && (
              <>
                and
                <TypedValue
                  label="Second value"
                  isNumber
                  value={config.value2}
                  onChange={(value2) => onChange({ ...config, value2 })}
                />
              </>
            )}
          </div>
        </Field>
      )}
      <fieldset>
        <legend className="mb-1.5 font-medium text-sm">Format</legend>
        <div className="flex gap-2">
          {highlightPresets.map(({ label, backgroundColor, textColor }) => (
            <Choice
              key={label}
              label={label}
              isChosen={config.backgroundColor === backgroundColor}
              style={{ background: css(backgroundColor), color: css(textColor) }}
              onClick={() => onChange({ ...config, backgroundColor, textColor })}
              className="flex-1"
            >
              {label}
            </Choice>
          ))}
        </div>
      </fieldset>
    </>
  )
}

interface TypedValueProps {
  label: string
  isNumber: boolean
  value: unknown
  onChange: (value: string) => void
}

/** Keeps what is typed while older answers still come in, and passes it on when the typing pauses. */
function TypedValue({ label, isNumber, value, onChange }: TypedValueProps) {
  const [text, setText] = useState(String(value ?? ''))
  const latest = useRef({ text, value, onChange })
  latest.current = { text, value, onChange }
  useEffect(() => {
    const timer = setTimeout(tell, 300)
    function tell() {
      const now = latest.current
      if (text !== String(now.value ?? '')) now.onChange(text)
    }
    return () => clearTimeout(timer)
  }, [text])
  useEffect(
    () => () => {
      const now = latest.current
      if (now.text !== String(now.value ?? '')) now.onChange(now.text)
    },
    [],
  )
  const look = {
    'aria-label': label,
    placeholder: 'Enter value...',
    value: text,
    className: 'min-w-0 flex-1',
  }
  return isNumber ? (
    <NumericInput {...look} noFormat allowNegative onChange={setText} />
  ) : (
    <Input {...look} onValueChange={setText} />
  )
}
