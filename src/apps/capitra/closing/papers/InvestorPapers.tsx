/*
 * Shows a card for each entry of investor papers, with its checklist, a progress bar and the red
 * flags. The register first passes through useWithInvestors, then gets a starting list put into
 * its items field, and that adapted register is what useEntryEditor works on. A tick on a card
 * goes through heldItems to the records of investorPapers. The badge and the bar are worked out
 * from the items and flags at each render, so completeness is not a field of its own.
 */
import { TriangleAlert } from 'lucide-react'
import { useMemo } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { heldItems } from '../../parts/heldItems.ts'
import { looksOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { useWithInvestors } from '../../parts/useWithInvestors.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { entityTypes, type InvestorDocumentCollection, investorPapers } from './papers.ts'
import { usualPapers } from './usualPapers.ts'

/**
 * These keys have to match what statusOf returns, since the card looks up its badge by that result
 * without a fallback.
 */
const investorCollectionStatuses = looksOf({
  complete: { label: 'Complete', hue: 'emerald' },
  partial: { label: 'In progress', hue: 'blue' },
  missing: { label: 'Not started', hue: 'muted' },
  flagged: { label: 'Red flag', hue: 'red' },
})

/**
 * The order of the tests matters: one flag outranks even a full set of papers. Zero is tested
 * before the length, so a collection without items reads as missing and not as complete by 0 ===
 * 0. Of five items, two received give partial and five give complete.
 */
function statusOf({ items = [], flags = [] }: InvestorDocumentCollection) {
  if (flags.length > 0) return 'flagged'
  const received = items.filter((item) => item.received).length
  return received === 0 ? 'missing' : received === items.length ? 'complete' : 'partial'
}

/** Who each investor is, on paper. */
export function InvestorPapers() {
  const withInvestors = useWithInvestors(investorPapers)
  // Builds a new object and a new fields array, so the register from useWithInvestors isn't
  // changed in place. The memo keeps the result the same between renders for as long as
  // withInvestors is the same object.
  const register = useMemo(
    () => ({
      ...withInvestors,
      fields: withInvestors.fields.map((field) =>
        field.key === 'items'
          ? {
              ...field,
              // A function, so that fresh ids are made at each call and two collections don't
              // share them. The list is given as a JSON string, and each paper in it starts as not
              // received.
              initial: () =>
                JSON.stringify(
                  usualPapers.map((name) => ({ id: crypto.randomUUID(), name, received: false })),
                ),
            }
          : field,
      ),
    }),
    [withInvestors],
  )
  const { rows, query, add, menuOf, emptyState, dialog } = useEntryEditor(register)
  // While there are no rows, the header has no add button, and QueryView is handed the empty state
  // to show.
  return (
    <Section
      title="Papers of the investors"
      actions={rows.length > 0 && add.available && <CommandButton command={add} />}
    >
      <QueryView query={query} empty={emptyState()}>
        {(all) => (
          <ul className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2">
            {all.map((collection) => (
              <li key={collection.id}>
                <CollectionCard collection={collection} menu={menuOf(collection)} />
              </li>
            ))}
          </ul>
        )}
      </QueryView>
      {dialog}
    </Section>
  )
}

interface CollectionCardProps {
  collection: InvestorDocumentCollection
  menu: React.ReactNode
}

function CollectionCard({ collection, menu }: CollectionCardProps) {
  const { investorOf, canEdit } = useFundraiseState()
  // Both lists are optional on an entry; the defaults let the card count and map them without
  // further checks.
  const { id, investorId, entityType, items = [], flags = [] } = collection
  // May be undefined when the id leads to nobody. The heading then falls back to a fixed phrase,
  // and the card with its papers still shows.
  const investor = investorOf(investorId)
  // Bound to this entry's id and its items key, so a checkbox has to name just the item, the field
  // and the new value.
  const held = heldItems(investorPapers.records as never, id, 'items', items)
  // Three of four give the bar 0.75. Without items the bar gets 0, because 0 / 0 would be NaN.
  const received = items.filter((item) => item.received).length
  return (
    <Card className="flex h-full flex-col gap-3">
      <header className="flex items-start gap-2">
        <div className="min-w-0 flex-1">
          <h3 className="truncate font-medium">
            {investor?.firm ?? investor?.name ?? 'Somebody who is gone'}
          </h3>
          <p className="text-muted-foreground text-xs">
            {entityTypes[entityType as keyof typeof entityTypes]?.label ?? entityType}
          </p>
        </div>
        <LookBadge look={investorCollectionStatuses[statusOf(collection)]} />
        {menu}
      </header>
      <ul className="grid grid-cols-1 gap-1 @4xl/view:grid-cols-2">
        {items.map((item) => (
          <li key={item.id}>
            <Checkbox
              label={item.name}
              checked={item.received === true}
              disabled={!canEdit}
              onCheckedChange={(isThere) => held.change(item.id, 'received', isThere)}
            />
          </li>
        ))}
      </ul>
      <div className="mt-auto flex flex-col gap-1">
        <Bar fraction={items.length > 0 ? received / items.length : 0} color="var(--success)" />
        <p className="text-muted-foreground text-xs">
          {received}/{items.length} documents received
        </p>
      </div>
      {flags.length > 0 && (
        <ul className="rounded-md bg-destructive-tint px-3 py-2 text-destructive">
          {flags.map((flag) => (
            <li key={flag} className="flex gap-2">
              <TriangleAlert aria-hidden className="mt-0.5 size-4 shrink-0" />
              {flag}
            </li>
          ))}
        </ul>
      )}
    </Card>
  )
}
