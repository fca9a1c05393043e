/*
 * Keeps named combinations of search, outcome and grouping in stored values, and hands the shared
 * menu what it needs to list, apply, save, rename and remove them. Stored data passes through
 * readViews before use. Each action builds a new list and stores it whole; none alters the old
 * one.
 */
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { SavedViews as ViewsMenu } from '#core/views/SavedViews.tsx'
import type { Outcome } from '#lib/deals/deal.ts'
import { isObject, readList, readOneOf, readText } from '#lib/read.ts'
import { useCrm } from '../records/crm.ts'

/**
 * Both the Grouping type and the check on stored views derive from this list, so a value removed
 * here is read back as “none”.
 */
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

/**
 * Stored data may be old or damaged, so each field has a fallback. An entry with outcome “pending”
 * comes back as “open”; one that isn't an object is dropped.
 */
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
  // The key holds user and pipeline, so each pipeline has views of its own.
  const [views, setViews] = useStoredValue(`dealwright-views-${userId}-${pipeline?.id}`, readViews)
  return (
    <ViewsMenu
      views={views.map((view) => ({ ...view, isOwn: true }))}
      isCurrent={({ search, outcome, grouping }) =>
        search === current.search && outcome === current.outcome && grouping === current.grouping
      }
      onSelect={onApply}
      onSave={async (name) => setViews([...views, { ...current, id: crypto.randomUUID(), name }])}
      onRename={async ({ id }, name) =>
        setViews(views.map((view) => (view.id === id ? { ...view, name } : view)))
      }
      onRemove={({ id }) => setViews(views.filter((view) => view.id !== id))}
    />
  )
}
