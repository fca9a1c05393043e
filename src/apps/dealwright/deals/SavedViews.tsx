import { Bookmark, BookmarkPlus, Trash2 } from 'lucide-react'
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

export interface DealView {
  search: string
  outcome: Outcome | 'all'
}

interface SavedDealView extends DealView {
  id: string
  name: string
}

const readViews = (stored: unknown): SavedDealView[] =>
  readList(stored)
    .filter(isObject)
    .map(({ id, name, search, outcome }) => ({
      id: readText(id, ''),
      name: readText(name, 'Untitled view'),
      search: readText(search, ''),
      outcome: readOneOf(outcome, ['open', 'won', 'lost', 'all'], 'open'),
    }))

interface SavedViewsProps {
  current: DealView
  onApply: (view: DealView) => void
}

/** Searches that somebody comes back to, on this device. */
export function SavedViews({ current, onApply }: SavedViewsProps) {
  const { pipeline, userId } = useCrm()
  const [views, setViews] = useStoredValue(`dealwright-views-${userId}-${pipeline?.id}`, readViews)
  const [isNaming, setNaming] = useState(false)
  const [name, setName] = useState('')
  const isCurrent = (view: DealView) =>
    view.search === current.search && view.outcome === current.outcome
  const active = views.find(isCurrent)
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
        <MenuItem icon={BookmarkPlus} disabled={Boolean(active)} onClick={() => setNaming(true)}>
          Save this view
        </MenuItem>
        {active && (
          <MenuItem
            icon={Trash2}
            destructive
            onClick={() => setViews(views.filter((view) => view !== active))}
          >
            Delete “{active.name}”
          </MenuItem>
        )}
      </DropdownMenu>
      {isNaming && (
        <FormDialog
          size="sm"
          title="Save this view"
          submitLabel="Save"
          onClose={() => setNaming(false)}
          onSubmit={() => {
            const saved = { id: crypto.randomUUID(), name: name.trim() || 'Untitled view' }
            setViews([...views, { ...current, ...saved }])
            setName('')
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
