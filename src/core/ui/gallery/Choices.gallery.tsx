import { LayoutGrid, List, Rows3 } from 'lucide-react'
import { useState } from 'react'
import { Checkbox } from '../Checkbox.tsx'
import { CheckboxList } from '../CheckboxList.tsx'
import { Combobox } from '../Combobox.tsx'
import { DatePicker } from '../DatePicker.tsx'
import { Field } from '../Field.tsx'
import { NumericInput } from '../NumericInput.tsx'
import { OptionCardPicker } from '../OptionCardPicker.tsx'
import { RadioGroup } from '../RadioGroup.tsx'
import { SearchField } from '../SearchField.tsx'
import { SegmentedControl } from '../SegmentedControl.tsx'
import { Select } from '../Select.tsx'
import { Slider } from '../Slider.tsx'
import { Switch } from '../Switch.tsx'
import { Specimen } from './Specimen.tsx'

const people = [
  'Amara Okafor',
  'Benedikt von Hohenberg-Lichtenstein',
  'Chidi Anagonye',
  'Dolores Vázquez',
  'Emre Yıldız',
  'Freya Lindqvist',
  'Giulia Conti',
  'Hiroshi Tanaka',
].map((text, i) => ({ value: String(i), text, detail: `${(i + 1) * 1250}` }))

const classes = [
  { value: 'common', label: 'Common' },
  { value: 'seed', label: 'Series Seed Preferred' },
  { value: 'a', label: 'Series A Preferred', detail: '1.5×' },
  { value: 'b', label: 'Series B Preferred', disabled: true },
]

export default function Choices() {
  const [shareClass, setShareClass] = useState<string>('seed')
  const [person, setPerson] = useState<string | null>(null)
  const [day, setDay] = useState<string | null>('2027-05-04')
  const [shares, setShares] = useState('1250000')
  const [price, setPrice] = useState('1.2045')
  const [level, setLevel] = useState(40)
  const [view, setView] = useState('table')
  const [query, setQuery] = useState('')
  const [told, setTold] = useState(['won'])
  const [on, setOn] = useState(true)
  return (
    <>
      <Specimen
        title="Select, Combobox, DatePicker, NumericInput"
        className="grid max-w-4xl grid-cols-3 items-start gap-4"
      >
        <Field label="Share class">
          <Select options={classes} value={shareClass} onValueChange={setShareClass} />
        </Field>
        <Field label="Holder" help="Anyone on the cap table.">
          <Combobox
            options={people}
            value={person}
            onValueChange={setPerson}
            placeholder="Choose a holder"
          />
        </Field>
        <Field label="Grant date">
          <DatePicker value={day} onValueChange={setDay} min="2020-01-01" />
        </Field>
        <Field label="Shares">
          <NumericInput value={shares} onChange={setShares} />
        </Field>
        <Field label="Price per share" error="The round's price is 1.2500.">
          <NumericInput value={price} onChange={setPrice} step="0.0001" prefix="$" suffix="USD" />
        </Field>
        <Field label="Valuation cap" disabled>
          <NumericInput value="12000000" onChange={() => {}} prefix="€" />
        </Field>
        <Field label="Class" disabled>
          <Select options={classes} value="a" />
        </Field>
        <Field label="Class" error="Choose the class that the shares belong to.">
          <Select options={classes} value={null} />
        </Field>
      </Specimen>
      <Specimen title="Checkbox" className="items-start gap-6">
        <Checkbox label="Early exercise allowed" defaultChecked />
        <Checkbox label="Send reminders" description="Three days before it expires." />
        <Checkbox label="Some of them" indeterminate />
        <Checkbox label="Not yours to change" defaultChecked disabled />
        <Checkbox aria-label="Select row" />
      </Specimen>
      <Specimen title="CheckboxList" className="items-start gap-6">
        <CheckboxList
          options={[
            { value: 'won', label: 'Deal won' },
            { value: 'lost', label: 'Deal lost' },
          ]}
          value={told}
          onValueChange={setTold}
        />
      </Specimen>
      <Specimen title="Switch" className="items-start gap-6">
        <Switch label="Data room" checked={on} onCheckedChange={setOn} />
        <Switch label="Scenarios" description="Model rounds and exits." />
        <Switch label="Portal" disabled defaultChecked />
      </Specimen>
      <Specimen title="Field in a row" className="max-w-xl flex-col items-stretch">
        <Field
          layout="row"
          label="Require a signature"
          help="Grants count from the day both sides have signed."
        >
          <Switch defaultChecked />
        </Field>
      </Specimen>
      <Specimen title="RadioGroup">
        <RadioGroup
          aria-label="Vesting"
          defaultValue="time"
          options={[
            {
              value: 'time',
              label: 'Time-based',
              description: 'Four years with a one-year cliff.',
            },
            {
              value: 'hybrid',
              label: 'Hybrid',
              description: 'Half on service, half on milestones.',
            },
            { value: 'credits', label: 'Contribution credits', disabled: true },
          ]}
        />
      </Specimen>
      <Specimen title="Slider" className="max-w-sm">
        <Slider
          aria-label="Volatility"
          value={level}
          onValueChange={setLevel}
          format={{ style: 'unit', unit: 'percent' }}
        />
        <Slider aria-label="Fixed" value={30} onValueChange={() => {}} disabled />
      </Specimen>
      <Specimen title="SegmentedControl, SearchField">
        <SegmentedControl
          label="View"
          value={view}
          onValueChange={setView}
          options={[
            { value: 'table', label: 'Table' },
            { value: 'chart', label: 'Chart' },
            { value: 'list', label: 'Timeline' },
          ]}
        />
        <SegmentedControl
          label="Layout"
          value={view}
          onValueChange={setView}
          options={[
            { value: 'table', label: <Rows3 />, name: 'Table' },
            { value: 'chart', label: <LayoutGrid />, name: 'Grid' },
            { value: 'list', label: <List />, name: 'List' },
          ]}
        />
        <SearchField label="Search shareholders" value={query} onValueChange={setQuery} />
      </Specimen>
      <Specimen title="OptionCardPicker" className="max-w-xl flex-col items-stretch">
        <OptionCardPicker
          aria-label="How to see it"
          value={view}
          onChange={setView}
          columns={3}
          options={[
            { value: 'table', label: 'Table', description: 'Every figure', icon: Rows3 },
            { value: 'chart', label: 'Chart', description: 'Its course', icon: LayoutGrid },
            { value: 'list', label: 'Timeline', icon: List, disabled: true },
          ]}
        />
      </Specimen>
    </>
  )
}
