/*
 * Shows contacts as cards, either in one grid or under their companies, with controls for the
 * order and the grouping. The contacts are sorted here once, and both layouts get the same
 * `ordered` list and the same `renderItem`, so a card looks alike in each. Order and grouping are
 * local state and start afresh when the component mounts again.
 */
import { Building2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Avatar } from '#core/ui/Avatar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { counted } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { CardGrid } from '#core/views/CardGrid.tsx'
import { CardTitle } from '#core/views/CardTitle.tsx'
import type { Contact } from '#lib/deals/deal.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import { useMoney } from '../parts/money.ts'
import { CompanyGroups } from './CompanyGroups.tsx'
import type { ContactFigures } from './contactFigures.ts'

interface ContactCardsProps {
  contacts: readonly Contact[]
  figures: ReadonlyMap<string, ContactFigures>
  onOpen: (id: string) => void
}

/**
 * `as const` keeps the values literal, so that `Sort` is derived from this list. A value added
 * here must also get an entry in `orders`, or the types no longer fit.
 */
const sorts = [
  { value: 'name', label: 'Name' },
  { value: 'company', label: 'Company' },
  { value: 'deals', label: 'Deal count' },
  { value: 'value', label: 'Value' },
  { value: 'lastActivity', label: 'Last active' },
] as const
type Sort = (typeof sorts)[number]['value']

const idOf = ({ id }: Contact) => id
/**
 * Contacts without a name go by their email, in the order as well as on the card.
 */
const nameOf = ({ name, email }: Contact) => name || email

/** People side by side; only those in view are drawn. */
export function ContactCards({ contacts, figures, onOpen }: ContactCardsProps) {
  const money = useMoney()
  const [sort, setSort] = useState<Sort>('name')
  const [isGrouped, setIsGrouped] = useState(false)
  const ordered = useMemo(() => {
    const figure = ({ id }: Contact) => figures.get(id)
    // One collator serves the whole sort, which is cheaper than setting one up for each
    // comparison.
    const letters = new Intl.Collator()
    const orders: Record<Sort, (a: Contact, b: Contact) => number> = {
      name: (a, b) => letters.compare(nameOf(a), nameOf(b)),
      // An empty company sorts before any other text, so contacts without one come first.
      company: (a, b) => letters.compare(a.company, b.company),
      // Of figures, people look for the largest first.
      deals: (a, b) => (figure(b)?.count ?? 0) - (figure(a)?.count ?? 0),
      value: (a, b) => (figure(b)?.totalValue ?? 0) - (figure(a)?.totalValue ?? 0),
      // Compared as text, with b before a for the latest first. A contact without activity counts
      // as '' and so comes last.
      lastActivity: (a, b) =>
        (figure(b)?.lastActivity ?? '').localeCompare(figure(a)?.lastActivity ?? ''),
    }
    // `toSorted` leaves the readonly prop as it is. The sort is stable, so two contacts with 3
    // deals each keep the order in which they came in. Grouping keeps this order within each
    // company, while the companies themselves go by total value.
    return contacts.toSorted(orders[sort])
  }, [contacts, figures, sort])
  // Made anew only when the figures or the money format change. All cards thus count their ages
  // from the same `now`, which does not move on between those changes.
  const renderItem = useMemo(() => {
    const now = new Date()
    return (contact: Contact) => {
      // A contact missing from the figures shows no deals, and neither an age nor a value. A total
      // of 0 is left out as well.
      const { count = 0, totalValue = 0, lastActivity } = figures.get(contact.id) ?? {}
      return (
        <span className="flex h-32 flex-col gap-1 p-3">
          <span className="flex items-center gap-2.5">
            <Avatar name={nameOf(contact)} src={contact.avatarUrl} className="size-8" />
            <span className="min-w-0">
              <CardTitle className="block truncate font-medium">{nameOf(contact)}</CardTitle>
              <span className="block truncate text-muted-foreground text-xs">
                {contact.company || '-'}
              </span>
            </span>
          </span>
          <span className="truncate text-muted-foreground">{contact.email || contact.phone}</span>
          <span className="mt-auto flex items-baseline justify-between gap-2 text-xs">
            <span>{counted(count, 'deal')}</span>
            {lastActivity && (
              <span className="text-muted-foreground">{timeAgo(lastActivity, now)}</span>
            )}
            {totalValue > 0 && (
              <span className="font-medium tabular-nums">{money(totalValue)}</span>
            )}
          </span>
        </span>
      )
    }
  }, [figures, money])
  return (
    <>
      <div className="flex items-center gap-2">
        <Select
          size="sm"
          aria-label="Order"
          className="w-36"
          value={sort}
          onValueChange={setSort}
          options={[...sorts]}
        />
        <Button
          variant={isGrouped ? 'secondary' : 'outline'}
          size="sm"
          aria-pressed={isGrouped}
          onClick={() => setIsGrouped(!isGrouped)}
        >
          <Building2 aria-hidden />
          Group
        </Button>
      </div>
      {isGrouped ? (
        <CompanyGroups
          contacts={ordered}
          figures={figures}
          renderItem={renderItem}
          onOpen={onOpen}
        />
      ) : (
        <CardGrid
          label="Contacts"
          items={ordered}
          itemId={idOf}
          itemName={nameOf}
          renderItem={renderItem}
          minWidth={240}
          itemHeight={130}
          itemClass="rounded-lg border bg-card hover:border-input"
          onOpen={({ id }) => onOpen(id)}
          className="max-h-none min-h-0 flex-1"
        />
      )}
    </>
  )
}
