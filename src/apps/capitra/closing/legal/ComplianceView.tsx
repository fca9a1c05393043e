/*
 * Shows two lists side by side in purpose but apart in data: countries with their filings, and
 * single legal requirements. Each has its own register and its own editor, with a separate add
 * command, menus and dialog. An empty list shows the editor's empty state, and the add button in
 * the section's head appears only once there are rows. The cards only draw the row they are given;
 * changes go through the menu handed to them.
 */
import { Calendar, MapPin, UserRound } from 'lucide-react'
import type { ReactNode } from 'react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { SecondOfferContext } from '#core/ui/EmptyState.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import {
  type ComplianceRequirement,
  complianceRiskLevels,
  type JurisdictionCompliance,
  jurisdictions,
  legalStatuses,
  requirements,
} from './legal.ts'

/** What the law asks of the company, by country. */
export default function ComplianceView() {
  // Holds only the countries. Its menu and dialog belong together, so a country's card has to take
  // menuOf from here and not from rules.
  const countries = useEntryEditor(jurisdictions)
  // The second editor, for the requirements. Both dialogs are rendered at the end of the page,
  // outside the lists, and so stay in place when a list changes between empty and filled.
  const rules = useEntryEditor(requirements)
  return (
    <>
      <Section
        title="By jurisdiction"
        actions={
          countries.rows.length > 0 &&
          countries.add.available && <CommandButton command={countries.add} />
        }
      >
        {countries.rows.length === 0 ? (
          countries.emptyState()
        ) : (
          <ul className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
            {countries.rows.map((row) => (
              <JurisdictionCard key={row.id} row={row} menu={countries.menuOf(row)} />
            ))}
          </ul>
        )}
      </Section>
      <Section
        title="Requirements"
        actions={
          rules.rows.length > 0 && rules.add.available && <CommandButton command={rules.add} />
        }
      >
        {rules.rows.length === 0 ? (
          <SecondOfferContext value>{rules.emptyState()}</SecondOfferContext>
        ) : (
          <ul className="grid grid-cols-1 gap-3 @3xl/view:grid-cols-2">
            {rules.rows.map((row) => (
              <ComplianceRequirementCard key={row.id} row={row} menu={rules.menuOf(row)} />
            ))}
          </ul>
        )}
      </Section>
      {countries.dialog}
      {rules.dialog}
    </>
  )
}

/**
 * The menu comes in ready-made, so the card needs to know nothing of the editor. The card fills
 * the height of its grid row, and mt-auto pushes the progress to the bottom, where it lines up
 * with that of its neighbours.
 */
function JurisdictionCard({ row, menu }: { row: JurisdictionCompliance; menu: ReactNode }) {
  const { jurisdiction, flag, keyRequirement, filings, completed, risk } = row
  // With 3 of 8 filings done this is 37.5, rounded to 38; the bar gets 0.38 and the text says 38%,
  // next to the exact 3/8. Without filings the rate is 0, as dividing 0 by 0 would print NaN.
  const rate = filings > 0 ? Math.round((completed / filings) * 100) : 0
  // The badge gets a copy of this look with a longer label, such as "Low Risk". Writing to the
  // look itself would change the shared table, and with it the labels wherever else it is used.
  const look = lookOf(complianceRiskLevels, risk)
  return (
    <li>
      <Card className="flex h-full flex-col gap-3">
        <header className="flex items-start gap-2">
          <span aria-hidden className="text-xl leading-none">
            {flag}
          </span>
          <div className="min-w-0 flex-1">
            <h3 className="truncate font-medium">{jurisdiction}</h3>
            <p className="text-muted-foreground text-xs">{keyRequirement}</p>
          </div>
          <LookBadge look={{ ...look, label: `${look.label} Risk` }} />
          {menu}
        </header>
        <div className="mt-auto flex items-center gap-3">
          <Bar fraction={rate / 100} color="var(--success)" />
          <span className="text-xs tabular-nums">
            {completed}/{filings}
          </span>
        </div>
        <p className="text-muted-foreground text-xs">{rate}% complete</p>
      </Card>
    </li>
  )
}

/**
 * Only the requirement and its status are expected. Jurisdiction, details, owner and deadline are
 * each drawn only when filled in, so a short entry leaves no stray icons. The jurisdiction is
 * printed as typed and isn't matched to the countries above.
 */
function ComplianceRequirementCard({ row, menu }: { row: ComplianceRequirement; menu: ReactNode }) {
  const { day } = useNotation()
  const { requirement, jurisdiction, status, details, owner, deadline } = row
  // A status that isn't in the table takes the look of pending, which therefore has to stay there.
  // The warning border goes by the stored status itself and appears only for exactly 'pending'.
  const look = legalStatuses[status] ?? legalStatuses.pending!
  return (
    <li>
      <Card className={cn('flex h-full flex-col gap-3', status === 'pending' && 'border-warning')}>
        <header className="flex items-start gap-3">
          <span
            className={cn(
              'flex size-9 shrink-0 items-center justify-center rounded-md',
              look.color,
              look.tint,
            )}
          >
            <look.icon aria-hidden className="size-4" />
          </span>
          <div className="min-w-0 flex-1">
            <h3 className="font-medium">{requirement}</h3>
            {jurisdiction && (
              <p className="flex items-center gap-1 text-muted-foreground text-xs">
                <MapPin aria-hidden className="size-3" />
                {jurisdiction}
              </p>
            )}
          </div>
          <LookBadge look={look} />
          {menu}
        </header>
        {details && <p className="whitespace-pre-line text-muted-foreground">{details}</p>}
        <p className="mt-auto flex flex-wrap gap-4 text-muted-foreground text-xs">
          {owner && (
            <span className="flex items-center gap-1">
              <UserRound aria-hidden className="size-3" />
              {owner}
            </span>
          )}
          {deadline && (
            <span className="flex items-center gap-1">
              <Calendar aria-hidden className="size-3" />
              {day(deadline)}
            </span>
          )}
        </p>
      </Card>
    </li>
  )
}
