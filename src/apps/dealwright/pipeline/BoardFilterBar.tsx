/*
 * Renders the controls that narrow the deals on the board. It holds no filter state of its own: a
 * control builds a change, `set` lays it over the current `filters`, and the result goes up
 * through `onChange` to come back as props. The list filters all run through the `choices` table
 * and `toggle`, while the others call `set` directly. A number field or date that is emptied
 * writes a neutral value: undefined for the deal value, 0 or 100 for the probability, an empty
 * string for dates.
 */
import { ListFilter, X } from 'lucide-react'
import { useColleagues } from '#core/talk/useColleagues.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { Button } from '#core/ui/Button.tsx'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { DropdownMenu, MenuCheckItem, MenuGroup } from '#core/ui/Menu.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Popover } from '#core/ui/Popover.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type Day, dayOf } from '#lib/day.ts'
import { type BoardFilters, dealLabels, noFilters } from '#lib/deals/board.ts'
import { priorities } from '#lib/deals/deal.ts'
import { capitalize } from '#lib/text.ts'
import { useOwners } from '../parts/useOwners.ts'
import { useCrm } from '../records/crm.ts'

/** Deals were added at a moment; people choose days of their own. */
const momentOf = (day: Day | null, time: string) =>
  day ? new Date(`${day}T${time}`).toISOString() : ''
/**
 * An empty moment is no bound and shows as no day. The day cannot be cut from the front of the
 * text, because `momentOf` reads local time and writes UTC: two hours ahead of UTC, midnight on 3
 * May is stored as 22:00 on 2 May.
 */
const dayIn = (moment: string) => (moment ? dayOf(new Date(moment)) : null)

interface BoardFilterBarProps {
  filters: BoardFilters
  onChange: (filters: BoardFilters) => void
  /** In which values are compared. */
  currency: string
}

/**
 * The filters that hold a list of picked values, which lets the menu, `toggle` and the count treat
 * them alike.
 */
type ListKey = 'labels' | 'priorities' | 'outcomes' | 'engagementLevel'

/**
 * Drives both the menu and the count on its button, so an entry added here gets both. The options
 * are the values as the filters hold them; `capitalize` changes only what is displayed.
 */
const choices: { key: ListKey; label: string; options: readonly string[] }[] = [
  { key: 'outcomes', label: 'Outcome', options: ['open', 'won', 'lost'] },
  { key: 'priorities', label: 'Priority', options: priorities },
  { key: 'labels', label: 'Label', options: dealLabels.map(({ key }) => key) },
  { key: 'engagementLevel', label: 'Engagement', options: ['hot', 'warm', 'cold', 'none'] },
]

/**
 * Undefined and 0 stay apart here: no bound is an empty field, a bound of 0 shows as "0".
 */
const numberText = (value: number | undefined) => (value === undefined ? '' : String(value))
/**
 * `Number('')` is 0, so empty text has to be caught first, or clearing a field would set a bound
 * of 0.
 */
const readNumber = (text: string) => (text === '' ? undefined : Number(text))

/** Narrows the board: words first, owner next, everything else behind two buttons. */
export function BoardFilterBar({ filters, onChange, currency }: BoardFilterBarProps) {
  const { pipelineDeals } = useCrm()
  const colleagues = useColleagues()
  const owners = useOwners(pipelineDeals)
  // Owners of deals in this pipeline who are not among the colleagues. They are offered too, so
  // that their deals can still be picked out.
  const left = owners.filter((id) => !colleagues.some(({ userId }) => userId === id))
  const nameOf = usePeople(left)
  // Starts from the filters of this render, so of two calls in one handler the second would drop
  // what the first changed. Fields that change together belong in one call.
  const set = (change: Partial<BoardFilters>) => onChange({ ...filters, ...change })
  const toggle = (key: ListKey, value: string) => {
    const held: readonly string[] = filters[key]
    // A new list each time, as the held one belongs to the caller. With 'open' held, picking 'won'
    // gives both, and picking 'open' again leaves 'won'.
    const next = held.includes(value) ? held.filter((each) => each !== value) : [...held, value]
    set({ [key]: next })
  }
  // Counts picked values, not groups: two labels and one priority show as "Filter (3)". Search,
  // owner, value and dates are left out.
  const chosen = choices.reduce((count, { key }) => count + filters[key].length, 0)
  // Compared as text, which depends on the order of keys; the spread in `set` keeps existing keys
  // in their place. `JSON.stringify` leaves out undefined fields, so a value bound that was
  // cleared equals one never set.
  const isNarrowed = JSON.stringify(filters) !== JSON.stringify(noFilters)
  return (
    <>
      <SearchField
        label="Search deals"
        value={filters.searchQuery}
        onValueChange={(searchQuery) => set({ searchQuery })}
        className="w-52"
      />
      {colleagues.length + left.length > 1 && (
        <Select
          size="sm"
          aria-label="Owner"
          className="w-36"
          value={filters.ownerId}
          onValueChange={(ownerId) => set({ ownerId })}
          options={[
            { value: '', label: 'Everyone’s' },
            ...colleagues.map(({ userId, name }) => ({ value: userId, label: name })),
            ...left.map((id) => ({ value: id, label: `${nameOf(id).name} (left)` })),
          ]}
        />
      )}
      <DropdownMenu
        trigger={
          <Button variant="outline" size="sm">
            <ListFilter aria-hidden />
            Filter{chosen > 0 && ` (${chosen})`}
          </Button>
        }
      >
        {choices.map(({ key, label, options }) => (
          <MenuGroup key={key} label={label}>
            {options.map((value) => (
              <MenuCheckItem
                key={value}
                checked={(filters[key] as readonly string[]).includes(value)}
                onCheckedChange={() => toggle(key, value)}
              >
                {capitalize(value)}
              </MenuCheckItem>
            ))}
          </MenuGroup>
        ))}
      </DropdownMenu>
      <Popover
        title="Value and dates"
        className="w-88"
        trigger={
          <Button variant="outline" size="sm">
            Value and dates
          </Button>
        }
      >
        <div className="grid grid-cols-2 gap-3">
          <Field label="Value from">
            <NumericInput
              suffix={currency}
              value={numberText(filters.valueMin)}
              onChange={(text) => set({ valueMin: readNumber(text) })}
            />
          </Field>
          <Field label="Value to">
            <NumericInput
              suffix={currency}
              value={numberText(filters.valueMax)}
              onChange={(text) => set({ valueMax: readNumber(text) })}
            />
          </Field>
          <Field label="Probability from">
            <NumericInput
              suffix="%"
              value={String(filters.probabilityMin)}
              onChange={(text) => set({ probabilityMin: readNumber(text) ?? 0 })}
            />
          </Field>
          <Field label="Probability to">
            <NumericInput
              suffix="%"
              value={String(filters.probabilityMax)}
              onChange={(text) => set({ probabilityMax: readNumber(text) ?? 100 })}
            />
          </Field>
          <Field label="Created from">
            <DatePicker
              value={dayIn(filters.createdAfter)}
              onValueChange={(day) => set({ createdAfter: momentOf(day, '00:00') })}
            />
          </Field>
          <Field label="Created to">
            <DatePicker
              value={dayIn(filters.createdBefore)}
              onValueChange={(day) => set({ createdBefore: momentOf(day, '23:59:59.999') })}
            />
          </Field>
          <Field label="Closes from">
            <DatePicker
              value={filters.closeDateAfter || null}
              onValueChange={(day) => set({ closeDateAfter: day ?? '' })}
            />
          </Field>
          <Field label="Closes to">
            <DatePicker
              value={filters.closeDateBefore || null}
              onValueChange={(day) => set({ closeDateBefore: day ?? '' })}
            />
          </Field>
        </div>
      </Popover>
      {isNarrowed && (
        <Button variant="ghost" size="sm" onClick={() => onChange(noFilters)}>
          <X aria-hidden />
          Clear
        </Button>
      )}
    </>
  )
}
