import {
  ArrowLeft,
  ChevronRight,
  Eye,
  EyeOff,
  LayoutTemplate,
  ListChecks,
  SlidersHorizontal,
} from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { Popover } from '#core/ui/Popover.tsx'
import { iconOfType } from '#core/ui/propertyIcons.ts'
import { Select } from '#core/ui/Select.tsx'
import { SortableList } from '#core/ui/SortableList.tsx'
import type { PropertyRecord } from '../tableRecords.ts'
import {
  coverCandidates,
  type DatabaseView,
  dateProperties,
  isTitle,
  layoutProperties,
  orderProperties,
  selectProperties,
  viewTypeNames,
  viewTypes,
} from './databaseView.ts'

interface ViewSettingsProps {
  properties: readonly PropertyRecord[]
  view: DatabaseView
  onChange: (change: Partial<DatabaseView>) => void
}

/** The layout of a view, what the layout needs, and which columns are seen in which order. */
export function ViewSettings({ properties, view, onChange }: ViewSettingsProps) {
  const [panel, setPanel] = useState<'layout' | 'properties'>()
  const hidden = properties.filter(
    (property) => !isTitle(property) && view.hiddenPropertyIds.includes(property.id),
  ).length
  return (
    <Popover
      align="end"
      className="w-72"
      onOpenChange={() => setPanel(undefined)}
      trigger={
        <Button
          variant="ghost"
          size="sm"
          title="View settings"
          aria-label="View settings"
          className="px-1.5 text-muted-foreground"
        >
          <SlidersHorizontal aria-hidden />
        </Button>
      }
    >
      {panel === undefined && (
        <div className="flex flex-col gap-3">
          <div className="-mx-1.5 -mt-1.5 flex flex-col">
            <SettingsMenuRow
              icon={LayoutTemplate}
              label="Layout"
              value={viewTypes[view.type].label}
              onClick={() => setPanel('layout')}
            />
            <SettingsMenuRow
              icon={ListChecks}
              label="Properties"
              value={hidden ? `${hidden} hidden` : 'All shown'}
              onClick={() => setPanel('properties')}
            />
          </div>
          <ViewTypeSettings properties={properties} view={view} onChange={onChange} />
        </div>
      )}
      {panel === 'layout' && (
        <SettingsPanel title="Layout" onBack={() => setPanel(undefined)}>
          <fieldset className="grid grid-cols-3 gap-1.5 border-0 p-0">
            {viewTypeNames.map((type) => {
              const { label, icon: TypeIcon } = viewTypes[type]
              return (
                <button
                  key={type}
                  type="button"
                  aria-pressed={type === view.type}
                  onClick={() => onChange({ type })}
                  className="flex flex-col items-center gap-1 rounded-md border py-2.5 text-xs hover:bg-muted aria-pressed:border-primary aria-pressed:bg-primary-tint aria-pressed:font-medium"
                >
                  <TypeIcon aria-hidden className="size-4" /> {label}
                </button>
              )
            })}
          </fieldset>
        </SettingsPanel>
      )}
      {panel === 'properties' && (
        <SettingsPanel title="Properties" onBack={() => setPanel(undefined)}>
          <SortableList
            items={orderProperties(properties, view.propertyOrder)}
            itemId={({ id }) => id}
            itemName={({ name }) => name}
            onReorder={(next) => onChange({ propertyOrder: next.map(({ id }) => id) })}
            className="-mx-1 max-h-80 overflow-y-auto"
          >
            {(property, handle) => (
              <PropertyVisibilityRow
                property={property}
                handle={handle}
                isHidden={view.hiddenPropertyIds.includes(property.id)}
                onToggle={(isHidden) =>
                  onChange({
                    hiddenPropertyIds: isHidden
                      ? [...view.hiddenPropertyIds, property.id]
                      : view.hiddenPropertyIds.filter((id) => id !== property.id),
                  })
                }
              />
            )}
          </SortableList>
        </SettingsPanel>
      )}
    </Popover>
  )
}

interface SettingsMenuRowProps {
  icon: Icon
  label: string
  value: string
  onClick: () => void
}

const SettingsMenuRow = ({ icon: RowIcon, label, value, onClick }: SettingsMenuRowProps) => (
  <button
    type="button"
    onClick={onClick}
    className="flex h-8 items-center gap-2 rounded-md px-2 text-left hover:bg-accent"
  >
    <RowIcon aria-hidden className="size-4 text-muted-foreground" />
    <span className="flex-1">{label}</span>
    <span className="max-w-24 truncate text-muted-foreground">{value}</span>
    <ChevronRight aria-hidden className="size-4 text-muted-foreground" />
  </button>
)

interface SettingsPanelProps {
  title: string
  onBack: () => void
  children: ReactNode
}

const SettingsPanel = ({ title, onBack, children }: SettingsPanelProps) => (
  <>
    <header className="-mt-1 -ml-1.5 mb-2 flex items-center gap-1 font-medium">
      <IconButton icon={ArrowLeft} size="icon-sm" label="Back" onClick={onBack} />
      {title}
    </header>
    {children}
  </>
)

interface PropertyVisibilityRowProps {
  property: PropertyRecord
  handle: ReactNode
  isHidden: boolean
  onToggle: (isHidden: boolean) => void
}

function PropertyVisibilityRow({
  property,
  handle,
  isHidden,
  onToggle,
}: PropertyVisibilityRowProps) {
  const TypeIcon = iconOfType(property.type)
  const always = isTitle(property)
  return (
    <div className="flex h-8 items-center gap-1.5 pr-1">
      {handle}
      <TypeIcon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1 truncate">{property.name}</span>
      <IconButton
        icon={isHidden && !always ? EyeOff : Eye}
        size="icon-sm"
        label={always ? 'Title is always shown' : isHidden ? 'Show property' : 'Hide property'}
        disabled={always}
        onClick={() => onToggle(!isHidden)}
        className={isHidden ? 'text-muted-foreground' : undefined}
      />
    </div>
  )
}

/** Stands in the selectors for no end date; it is never stored. */
const none = '__none__'

const optionsOf = (properties: readonly PropertyRecord[]) =>
  properties.map(({ id, name }) => ({ value: id, label: name }))

/** The columns that the layout works with. */
function ViewTypeSettings({ properties, view, onChange }: ViewSettingsProps) {
  const { groupBy, start, end, cover } = layoutProperties(view, properties)
  const dates = dateProperties(properties)
  const selects = selectProperties(properties)
  const covers = coverCandidates(properties)
  const endDate = (noneLabel: string) => (
    <Field label="End date">
      <Select
        value={end?.id ?? none}
        onValueChange={(id) => onChange({ endDatePropertyId: id === none ? null : id })}
        options={[{ value: none, label: noneLabel }, ...optionsOf(dates)]}
      />
    </Field>
  )
  if (view.type === 'board' && selects.length > 0) {
    return (
      <Field label="Group by">
        <Select
          value={groupBy?.id}
          onValueChange={(id) => onChange({ groupByPropertyId: id })}
          options={optionsOf(selects)}
        />
      </Field>
    )
  }
  if (view.type === 'calendar' && dates.length > 1) {
    return (
      <>
        <Field label="Date property">
          <Select
            value={start?.id}
            onValueChange={(id) => onChange({ datePropertyId: id })}
            options={optionsOf(dates)}
          />
        </Field>
        {endDate('No end date')}
      </>
    )
  }
  if (view.type === 'timeline' && dates.length > 0) {
    return (
      <>
        <Field label="Start date">
          <Select
            value={start?.id}
            onValueChange={(id) => onChange({ startDatePropertyId: id })}
            options={optionsOf(dates)}
          />
        </Field>
        {endDate('Same as start')}
      </>
    )
  }
  if (view.type === 'gallery' && covers.length > 0) {
    return (
      <Field label="Cover property">
        <Select
          value={cover?.id}
          onValueChange={(id) => onChange({ coverPropertyId: id })}
          options={optionsOf(covers)}
        />
      </Field>
    )
  }
  return null
}
