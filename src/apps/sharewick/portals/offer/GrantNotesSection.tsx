import { writeFigure } from '#core/ui/notation.ts'
import type { GrantOffer } from '#lib/grants/offer.ts'
import { plural } from '#lib/text.ts'

/** What the grant depends on, and what the issuer wants to say. */
export function GrantNotesSection({ notes }: { notes: GrantOffer['notes'] }) {
  const text = notes.text.trim()
  const conditions = notes.terms?.conditions ?? []
  const terms = notes.terms?.terms ?? []
  const credits =
    notes.credits && (notes.credits.total > 0 || notes.credits.hasScheme)
      ? notes.credits
      : undefined
  const hasTerms = conditions.length + terms.length > 0
  if (!text && !hasTerms && !credits) return null
  return (
    <>
      <hr />
      {credits && (
        <section className="text-base">
          <h2 className="font-semibold text-lg">Contribution credits</h2>
          <p className="mt-1">
            This grant is earned through evidence-backed contributions.{' '}
            <strong className="font-semibold">{plural(credits.counting, 'credit')}</strong> counted
            so far across {plural(credits.total, 'logged contribution')}.
          </p>
        </section>
      )}
      {hasTerms && (
        <section className="text-base">
          <h2 className="font-semibold text-lg">
            {notes.terms?.conditional ? 'Grant conditions' : 'Agreed terms'}
          </h2>
          {notes.terms?.conditional && (
            <p className="mt-1 text-muted-foreground">
              This grant is conditional — shares are earned as the conditions below are met.
            </p>
          )}
          <ul className="mt-2 flex list-disc flex-col gap-1 pl-5">
            {conditions.map((condition) => (
              <li key={condition.label}>{conditionText(condition)}</li>
            ))}
            {terms.map((term) => (
              <li key={term}>{term}</li>
            ))}
          </ul>
        </section>
      )}
      {text && (
        <section className="text-base">
          <h2 className="font-semibold text-lg">Notes from issuer</h2>
          <p className="mt-1 whitespace-pre-line">{text}</p>
        </section>
      )}
    </>
  )
}

type Condition = NonNullable<NonNullable<GrantOffer['notes']['terms']>['conditions']>[number]

function conditionText({ label, target, unit, sharesPct, due }: Condition): string {
  return [
    label,
    target !== undefined && ` — target ${writeFigure(target)}${unit ? ` ${unit}` : ''}`,
    sharesPct !== undefined && ` (${sharesPct}% of grant)`,
    due && ` · due ${due}`,
  ]
    .filter(Boolean)
    .join('')
}
