import { Bookmark, BookmarkPlus, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import type { Outcome } from '#lib/deals/deal.ts'
import { isObject, readList, readOneOf, readText } from '#lib/read.ts'
import { useCrm } from '../records/crm.ts'

export const groupings = [
  { value: 'none', label: 'No grouping' },
  { value: 'company', label: 'Company' },
  { value: 'stage', label: 'Stage' },
  { value: 'priority', label: 'Priority' },
  { value: 'status', label: 'Status' },
] as const
export type Grouping = (typeof groupings)[number]['value']

export interface DealView {
  search: string
  outcome: Outcome | 'all'
  grouping: Grouping
}

interface SavedDealView extends DealView {
  id: string
  name: string
}

const readViews = (stored: unknown): SavedDealView[] =>
  readList(stored)
    .filter(isObject)
    .map(({ id, name, search, outcome, grouping }) => ({
      id: readText(id, ''),
      name: readText(name, 'Untitled view'),
      search: readText(search, ''),
      outcome: readOneOf(outcome, ['open', 'won', 'lost', 'all'], 'open'),
      grouping: readOneOf(
        grouping,
        groupings.map(({ value }) => value),
        'none',
      ),
    }))

interface SavedViewsProps {
  current: DealView
  onApply: (view: DealView) => void
}

/** Searches that somebody comes back to, on this device. */
export function SavedViews({ current, onApply }: SavedViewsProps) {
  const { pipeline, userId } = useCrm()
  const [views, setViews] = useStoredValue(`dealwright-views-${userId}-${pipeline?.id}`, readViews)
  const [naming, setNaming] = useState<'new' | 'active'>()
  const [name, setName] = useState('')
  const isCurrent = (view: DealView) =>
    view.search === current.search &&
    view.outcome === current.outcome &&
    view.grouping === current.grouping
  const active = views.find(isCurrent)
  const startNaming = (which: 'new' | 'active') => {
    setName(which === 'active' ? (active?.name ?? '') : '')
    setNaming(which)
  }
  return (
    <>
      <DropdownMenu
        trigger={
          <Button variant="outline" size="sm">
            <Bookmark aria-hidden />
            {active?.name ?? 'Views'}
          </Button>
        }
      >
        {views.map((view) => (
          <MenuItem key={view.id} icon={Bookmark} onClick={() => onApply(view)}>
            {view.name}
          </MenuItem>
        ))}
        {views.length > 0 && <MenuSeparator />}
        <MenuItem icon={BookmarkPlus} disabled={Boolean(active)} onClick={() => startNaming('new')}>
          Save this view
        </MenuItem>
        {active && (
          <>
            <MenuItem icon={Pencil} onClick={() => startNaming('active')}>
              Rename “{active.name}”
            </MenuItem>
            <MenuItem
              icon={Trash2}
              destructive
              onClick={() => setViews(views.filter((view) => view !== active))}
            >
              Delete “{active.name}”
            </MenuItem>
          </>
        )}
      </DropdownMenu>
      {naming && (
        <FormDialog
          size="sm"
          title={naming === 'new' ? 'Save this view' : 'Rename this view'}
          submitLabel="Save"
          onClose={() => setNaming(undefined)}
          onSubmit={() => {
            const chosen = name.trim()
            if (naming === 'new') {
              const saved = { id: crypto.randomUUID(), name: chosen || 'Untitled view' }
              setViews([...views, { ...current, ...saved }])
            } else if (chosen) {
              setViews(views.map((view) => (view === active ? { ...view, name: chosen } : view)))
            }
            return {}
          }}
        >
          <Field label="Name">
            <Input value={name} onChange={({ target }) => setName(target.value)} />
          </Field>
        </FormDialog>
      )}
    </>
  )
}
