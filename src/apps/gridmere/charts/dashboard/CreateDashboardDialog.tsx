import { ChartColumn, SquareDashed } from 'lucide-react'
import { useState } from 'react'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { OptionCardPicker } from '#core/ui/OptionCardPicker.tsx'
import type { CreateDashboardProps } from '../../workbook/sheetParts.ts'

const templates = [
  { value: 'blank', label: 'Blank', description: 'Begin with an empty board', icon: SquareDashed },
  { value: 'starter', label: 'Starter', description: 'Begin with a chart', icon: ChartColumn },
]

export default function CreateDashboardDialog({ onCreate, onClose }: CreateDashboardProps) {
  const [name, setName] = useState('New Dashboard')
  const [template, setTemplate] = useState('blank')
  return (
    <FormDialog
      title="Create Dashboard"
      description="Add a new dashboard to visualize your data with charts and widgets"
      size="sm"
      canSubmit={name.trim() !== ''}
      onSubmit={() => onCreate(name.trim(), template)}
      onClose={onClose}
    >
      <Field label="Dashboard Name">
        <Input
          placeholder="Enter dashboard name..."
          value={name}
          onValueChange={setName}
          onFocus={({ currentTarget }) => currentTarget.select()}
        />
      </Field>
      <div>
        <div className="mb-1.5 font-medium">Template</div>
        <OptionCardPicker
          aria-label="Template"
          options={templates}
          value={template}
          onChange={setTemplate}
        />
      </div>
    </FormDialog>
  )
}
