/*
 * Shows one company in a side pane: its figures, deals, contacts and activities, and the notes and
 * tags a user keeps about it. Everything but notes and tags comes ready from the roll-up passed
 * in; those two are read and changed through useCompanyNotes. Following a deal or an activity from
 * here calls the same handler as closing the pane.
 */
import { SidePane } from '#core/frame/SidePane.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { counted } from '#core/ui/notation.ts'
import { Sparkline } from '#core/ui/Sparkline.tsx'
import type { CompanyRollup } from '#lib/deals/companies.ts'
import { countByWeek } from '#lib/deals/weeks.ts'
import { ActivityRows } from '../parts/ActivityRows.tsx'
import { DealRows } from '../parts/DealRows.tsx'
import { useMoney } from '../parts/money.ts'
import { TagField } from './TagField.tsx'
import { useCompanyNotes } from './useCompanyNotes.ts'

interface CompanyPaneProps {
  company: CompanyRollup
  onClose: () => void
}

export function CompanyPane({ company, onClose }: CompanyPaneProps) {
  const money = useMoney()
  // The hook gets the whole company because it needs the aliases as well as the id to find notes
  // kept under other names.
  const { notes, tags, setNotes, addTag, removeTag } = useCompanyNotes(company)
  const { name, aliases, deals, contacts, activities } = company
  // Pairs of label and value; the label is also the React key, so each must be unique. The win
  // rate is a dash until at least one deal was won or lost.
  const figures = [
    ['Open Pipeline', money(company.totalPipeline)],
    ['Weighted', money(company.weightedPipeline)],
    ['Won Revenue', money(company.wonValue)],
    ['Win Rate', company.wonCount + company.lostCount ? `${company.winRate}%` : '—'],
  ]
  // The lists are sorted with toSorted, which copies, because the arrays belong to the shared
  // roll-up and must keep their order. Newest comes first in both. Activities are sorted before
  // the cut, so the 50 latest remain, while the sparkline still counts all of them. The first
  // alias is left out of "Also written", so a company with a single spelling shows no such line.
  return (
    <SidePane
      label={name}
      isInset
      onClose={onClose}
      head={<h2 className="min-w-0 flex-1 truncate font-semibold">{name}</h2>}
    >
      {aliases.length > 1 && (
        <p className="text-muted-foreground text-xs">Also written {aliases.slice(1).join(', ')}</p>
      )}
      <dl className="grid grid-cols-2 gap-2">
        {figures.map(([label, value]) => (
          <div key={label} className="rounded-md bg-muted px-2.5 py-1.5">
            <dt className="text-muted-foreground text-xs">{label}</dt>
            <dd className="font-semibold tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <section>
        <h3 className="mb-1 font-medium">{counted(deals.length, 'deal')}</h3>
        <DealRows
          onOpen={onClose}
          deals={deals.toSorted((a, b) => (a.createdAt < b.createdAt ? 1 : -1))}
          empty="No deals with this company yet."
        />
      </section>
      <section>
        <h3 className="mb-1 font-medium">{counted(contacts.length, 'contact')}</h3>
        <ul className="flex flex-col gap-1">
          {contacts.map((contact) => (
            <li key={contact.id} className="flex gap-2">
              <span className="min-w-0 flex-1 truncate">{contact.name || contact.email}</span>
              <span className="truncate text-muted-foreground">{contact.email}</span>
            </li>
          ))}
        </ul>
      </section>
      <TagField tags={tags} onAdd={addTag} onRemove={removeTag} />
      <Field label="Notes" help="Notes and tags stay on this device.">
        <Textarea value={notes} onChange={({ target }) => setNotes(target.value)} />
      </Field>
      <section>
        <h3 className="mb-1 flex items-center justify-between font-medium">
          Activities
          <Sparkline data={countByWeek(activities, Date.now())} />
        </h3>
        <ActivityRows
          onOpen={onClose}
          activities={activities
            .toSorted((a, b) => (a.scheduledAt < b.scheduledAt ? 1 : -1))
            .slice(0, 50)}
          empty="Nothing was done yet."
        />
      </section>
    </SidePane>
  )
}
