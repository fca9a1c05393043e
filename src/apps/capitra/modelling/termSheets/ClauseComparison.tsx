/*
 * Draws a table of clauses per group, with a row per clause name and a column per offer, and lets
 * somebody with edit rights change a cell or add a clause. The rows come from namesIn, which joins
 * the names the offers use with the usual ones, so a group has rows before any clause is recorded.
 * A click puts a clause, or the beginnings of one, into the edited state; while that is set,
 * ClauseDialog is mounted and turns it into starting values for the form. Closing the dialog
 * clears the state. Without edit rights the cells are plain text and nothing here sets that state.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { cn } from '#core/ui/cn.ts'
import { counted } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { clauses, type TermSheetClause } from './offers.ts'
import { TERM_SHEET_CLAUSE_GROUPS, TERM_SHEET_RATINGS, type TermSheetRating } from './ratings.ts'
import type { TermSheetOffer } from './useOffers.ts'

/** A clause to change, or one to add to an offer. */
type Edited = Partial<TermSheetClause> & Pick<TermSheetClause, 'offerId'>

/** What founders look for in any term sheet, listed before somebody has read it there. */
const usualClauses: Record<(typeof TERM_SHEET_CLAUSE_GROUPS)[number], readonly string[]> = {
  Economics: ['Liquidation preference', 'Anti-dilution', 'Option pool', 'Dividends'],
  Governance: ['Board seats', 'Protective provisions', 'Founder vesting', 'Drag-along'],
  Rights: ['Pro-rata right', 'Information rights', 'Registration rights'],
  Other: ['Exclusivity', 'Legal costs'],
}

/** Clause by clause what each offer says, in the order of the first. */
export function ClauseComparison({ offers }: { offers: readonly TermSheetOffer[] }) {
  const { activeRound, canEdit } = useFundraiseState()
  // Holds the name of one group, so opening a second group closes the first. The first group
  // starts open.
  const [open, setOpen] = useState<string>(TERM_SHEET_CLAUSE_GROUPS[0])
  // An entry with an id stands for a recorded clause; one without an id is a clause still to be
  // added. Undefined means that no dialog is shown.
  const [edited, setEdited] = useState<Edited>()
  // Names that the offers use in this group come first, offer by offer, then the usual names not
  // yet present. The Set drops repeats and keeps the first place of each. Say one offer files
  // "Option pool" under Economics and "Dividends" under Other: Economics then lists Option pool,
  // Liquidation preference and Anti-dilution, three rows.
  const namesIn = (category: keyof typeof usualClauses) => {
    const named = offers.flatMap((offer) => offer.clauses)
    // Names that some offer files under another group. A usual name found here is dropped from its
    // default group, so it isn't listed there as an empty suggestion while it already has a row
    // elsewhere.
    const elsewhere = new Set(
      named.filter((one) => one.category !== category).map(({ clause }) => clause),
    )
    return [
      ...new Set([
        ...named.filter((one) => one.category === category).map(({ clause }) => clause),
        ...usualClauses[category].filter((name) => !elsewhere.has(name)),
      ]),
    ]
  }
  return (
    <Section title="Clause by clause">
      <ul className="divide-y rounded-lg border bg-card">
        {TERM_SHEET_CLAUSE_GROUPS.map((category) => {
          // Worked out before the group is opened, because the title shows the count. That count
          // is of rows, so it includes usual names that no offer has filled in.
          const names = namesIn(category)
          return (
            <li key={category} className="px-3 py-1.5">
              <Collapsible
                title={
                  <span className="flex flex-1 items-center gap-3">
                    {category}
                    <span className="font-normal text-muted-foreground text-xs">
                      {counted(names.length, 'clause')}
                    </span>
                  </span>
                }
                open={open === category}
                onOpenChange={(isOpen) => setOpen(isOpen ? category : '')}
              >
                <div className="relative overflow-x-auto">
                  <table
                    className="w-full table-fixed"
                    style={{ minWidth: 180 + offers.length * 150 }}
                  >
                    <thead className="text-xs">
                      <tr>
                        <th className="w-45 px-2 py-1.5 text-left font-normal text-muted-foreground">
                          CLAUSE
                        </th>
                        {offers.map(({ id, firm }) => (
                          <th key={id} className="truncate px-2 py-1.5 text-left font-medium">
                            {firm}
                          </th>
                        ))}
                      </tr>
                    </thead>
                    <tbody>
                      {names.map((name) => (
                        <tr key={name} className="align-top odd:bg-accent/50">
                          <th className="px-2 py-2 text-left font-normal">{name}</th>
                          {offers.map((offer) => {
                            // Matched by name alone, not by group: the same name spelled
                            // differently makes a separate row, and a clause that this offer files
                            // under another group still shows here.
                            const own = offer.clauses.find((one) => one.clause === name)
                            // Where the offer lacks the clause, the click passes on the offer,
                            // group and name of this cell but no id, which makes the dialog add an
                            // entry instead of changing one.
                            const given = own ?? { offerId: offer.id, category, clause: name }
                            return (
                              <td key={offer.id} className="px-2 py-2">
                                {canEdit ? (
                                  <button
                                    type="button"
                                    className="min-h-6 w-full rounded-sm text-left hover:bg-accent"
                                    onClick={() => setEdited(given)}
                                  >
                                    <span className="sr-only">
                                      {name} of {offer.firm}:{' '}
                                    </span>
                                    <ClauseCell clause={own} />
                                  </button>
                                ) : (
                                  <ClauseCell clause={own} />
                                )}
                              </td>
                            )
                          })}
                        </tr>
                      ))}
                    </tbody>
                  </table>
                </div>
                {canEdit && offers[0] && (
                  <Button
                    variant="ghost"
                    size="sm"
                    className="mt-1"
                    onClick={() => setEdited({ offerId: offers[0]!.id, category })}
                  >
                    <Plus aria-hidden />
                    Add clause
                  </Button>
                )}
              </Collapsible>
            </li>
          )
        })}
      </ul>
      {edited && (
        <ClauseDialog
          edited={edited}
          offers={offers}
          scopeId={activeRound.id}
          onClose={() => setEdited(undefined)}
        />
      )}
    </Section>
  )
}

/**
 * Shows a clause's value, its rating and its note if there is one. An offer that lacks the clause
 * gets a dash, which a reader can tell from a clause rated standard.
 */
function ClauseCell({ clause }: { clause: TermSheetClause | undefined }) {
  if (!clause) return <span className="text-muted-foreground">—</span>
  // The cast doesn't check anything at run time. A rating missing from the table looks up as
  // undefined, and the fallback to the standard look keeps the destructuring from throwing.
  const {
    label,
    color,
    icon: Icon,
  } = TERM_SHEET_RATINGS[clause.rating as TermSheetRating] ?? TERM_SHEET_RATINGS.standard
  return (
    <>
      <span className="wrap-anywhere block font-medium">{clause.value}</span>
      <span className={cn('flex items-center gap-1 text-xs', color)}>
        <Icon aria-hidden className="size-3" />
        {label}
      </span>
      {clause.note && <span className="block text-muted-foreground text-xs">{clause.note}</span>}
    </>
  )
}

interface ClauseDialogProps {
  /**
   * Needs an offerId in any case; its id decides between changing and adding.
   */
  edited: Edited
  offers: readonly TermSheetOffer[]
  scopeId: string
  onClose: () => void
}

/** A clause that an offer lacks begins with the name that the others give it. */
function ClauseDialog({ edited, offers, scopeId, onClose }: ClauseDialogProps) {
  // Builds a copy of the clauses register for this one opening, with the choice of offer put
  // before the register's own fields. The choices are the offers passed in, so an offer left out
  // of the comparison can't be chosen. The shared register itself isn't changed.
  const register = {
    ...clauses,
    fields: [
      {
        key: 'offerId',
        label: 'Term sheet',
        kind: 'choice',
        required: true,
        choices: offers.map(({ id, firm }) => ({ value: id, label: firm })),
      } as const,
      ...clauses.fields,
    ].map((field) => {
      // Looks up a starting value under the field's key. For an empty cell, offerId, category and
      // clause are found and the other fields stay as the register defines them. The overrides
      // come after the spread so that they win over the field's own settings. An empty value
      // counts as not given.
      const given = edited[field.key as keyof Edited]
      return given ? { ...field, initial: given, isKept: false } : field
    }),
  }
  return (
    <RegisterDialog
      register={register}
      scopeId={scopeId}
      entry={edited.id ? (edited as never) : undefined}
      onClose={onClose}
    />
  )
}
