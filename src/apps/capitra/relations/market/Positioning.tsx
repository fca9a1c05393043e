/*
 * Shows one card per market dimension, setting the company's own score against that of the average
 * competitor. The entries come from useEntryEditor, which also supplies the add command, the menu
 * on each card, the empty state and the dialog. Both scores go through the same Score component,
 * so their bars share a scale and can be compared at a glance.
 */
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { Section } from '#core/ui/Page.tsx'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import { dimensions } from './competitors.ts'

/** What counts in the market, and how far the company is ahead of the others in it. */
export function Positioning() {
  // Only the company name is needed from the round; "You" takes its place while it is empty.
  const { details } = useFundraiseState().activeRound
  // As in the feature matrix, the add button waits for the first entry, and `dialog` is rendered
  // whether there are entries or not.
  const { rows, add, menuOf, emptyState, dialog } = useEntryEditor(dimensions)
  return (
    <Section
      title="Where you stand"
      actions={rows.length > 0 && add.available && <CommandButton command={add} />}
    >
      {rows.length === 0 ? (
        emptyState()
      ) : (
        <ul className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2 @5xl/view:grid-cols-3">
          {rows.map((row) => (
            <li key={row.id}>
              <Card className="flex h-full flex-col gap-3">
                <header className="flex items-center gap-2">
                  <h3 className="min-w-0 flex-1 truncate font-medium">{row.dimension}</h3>
                  {menuOf(row)}
                </header>
                <Score
                  label={details.company || 'You'}
                  score={row.ownScore}
                  color="var(--primary)"
                />
                <Score
                  label="Average competitor"
                  score={row.avgCompetitor}
                  color="var(--muted-foreground)"
                />
                {row.description && (
                  <p className="text-muted-foreground text-xs">{row.description}</p>
                )}
              </Card>
            </li>
          ))}
        </ul>
      )}
      {dialog}
    </Section>
  )
}

/**
 * Expects a score from 0 to 100 and shows it as it is, while the bar wants a fraction: 70 becomes
 * 0.7.
 */
const Score = ({ label, score, color }: { label: string; score: number; color: string }) => (
  <div>
    <p className="mb-1 flex justify-between text-xs">
      <span className="truncate">{label}</span>
      <span className="tabular-nums">{score}</span>
    </p>
    <Bar fraction={score / 100} color={color} />
  </div>
)
