import { Bookmark, Check, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import {
  type AlertFilters,
  activeFilters,
  type DatePreset,
  datePresets,
  noAlertFilters,
} from '#lib/banking/alerts/alertFilters.ts'
import { alertSeverities, alertStatuses, slaStates } from '#lib/banking/alerts/archiveAlerts.ts'
import { capitalize } from '#lib/text.ts'
import { alertStatusLabels } from './alertStatusLabels.ts'
import { useSavedAlertViews } from './useSavedAlertViews.ts'

interface AlertFilterBarProps {
  companyId: string
  filters: AlertFilters
  onChange: (filters: AlertFilters) => void
}

export function AlertFilterBar({ companyId, filters, onChange }: AlertFilterBarProps) {
  const [isCustom, setIsCustom] = useState(Boolean(filters.fromDate || filters.toDate))
  const edit = (change: Partial<AlertFilters>) => onChange({ ...filters, ...change })
  const days = filters.datePreset ?? (isCustom ? 'custom' : 'all')
  return (
    <div className="flex flex-wrap items-center gap-2 [&>button[role=combobox]]:w-36">
      <SearchField
        label="Search alerts"
        value={filters.search}
        onValueChange={(search) => edit({ search: search.slice(0, 200) })}
      />
      <Select
        aria-label="Status"
        value={filters.status}
        options={[
          { value: 'all', label: 'Any status' },
          ...alertStatuses.map((value) => ({ value, label: alertStatusLabels[value]!.label })),
        ]}
        onValueChange={(status) => edit({ status })}
      />
      <Select
        aria-label="Severity"
        value={filters.severity}
        options={[
          { value: 'all', label: 'Any severity' },
          ...alertSeverities.map((value) => ({ value, label: capitalize(value) })),
        ]}
        onValueChange={(severity) => edit({ severity })}
      />
      <Select
        aria-label="Time limits"
        value={filters.sla}
        options={[
          { value: 'all', label: 'Any time limit' },
          ...slaStates.map((value) => ({ value, label: `Limit ${value}` })),
        ]}
        onValueChange={(sla) => edit({ sla })}
      />
      <Select
        aria-label="Days"
        value={days}
        options={[
          { value: 'all', label: 'Any day' },
          ...Object.entries(datePresets).map(([value, label]) => ({ value, label })),
          { value: 'custom', label: 'From … to …' },
        ]}
        onValueChange={(value) => {
          setIsCustom(value === 'custom')
          const datePreset = value in datePresets ? (value as DatePreset) : null
          edit({ datePreset, fromDate: null, toDate: null })
        }}
      />
      {days === 'custom' && (
        <>
          <DatePicker
            aria-label="From"
            className="w-36"
            placeholder="From"
            value={filters.fromDate}
            onValueChange={(fromDate) => edit({ fromDate })}
          />
          <DatePicker
            aria-label="To"
            className="w-36"
            placeholder="To"
            value={filters.toDate}
            onValueChange={(toDate) => edit({ toDate })}
          />
        </>
      )}
      <SavedViews companyId={companyId} filters={filters} onChange={onChange} />
      {activeFilters(filters).length > 0 && (
        <Button
          variant="ghost"
          size="sm"
          onClick={() => {
            setIsCustom(false)
            onChange(noAlertFilters)
          }}
        >
          Clear
        </Button>
      )}
    </div>
  )
}

function SavedViews({ companyId, filters, onChange }: AlertFilterBarProps) {
  const { user } = useAuth()
  const { views, create, rename, remove } = useSavedAlertViews(companyId, user?.id)
  const [name, setName] = useState('')
  const [renamedId, setRenamedId] = useState<string>()
  return (
    <Popover
      align="end"
      title="Saved views"
      className="w-72"
      trigger={<IconButton icon={Bookmark} label="Saved views" variant="outline" size="icon-sm" />}
    >
      <ul className="mb-2 flex flex-col">
        {views.map((view) => (
          <li key={view.id} className="flex items-center">
            <Button
              variant="ghost"
              size="sm"
              className="min-w-0 flex-1 justify-start"
              onClick={() => onChange(view.filters)}
            >
              <span className="truncate">{view.name}</span>
            </Button>
            <IconButton
              icon={Pencil}
              label={`Rename ${view.name}`}
              onClick={() => {
                setRenamedId(view.id)
                setName(view.name)
              }}
            />
            <IconButton
              icon={Trash2}
              label={`Delete ${view.name}`}
              onClick={() => remove(view.id)}
            />
          </li>
        ))}
      </ul>
      <form
        className="flex gap-2"
        onSubmit={(event) => {
          event.preventDefault()
          if (!(renamedId ? rename(renamedId, name) : create(name, filters))) return
          setName('')
          setRenamedId(undefined)
        }}
      >
        <Input
          aria-label="Name of the view"
          placeholder="Name these filters"
          value={name}
          onValueChange={setName}
        />
        <IconButton
          icon={Check}
          label={renamedId ? 'Rename view' : 'Save view'}
          type="submit"
          variant="outline"
        />
      </form>
    </Popover>
  )
}
