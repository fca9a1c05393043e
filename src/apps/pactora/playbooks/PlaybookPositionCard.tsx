/*
 * Shows one position of a playbook as a card that folds. The title carries its number, its clause
 * and how many stances can be agreed to. Inside, the stances run from preferred through the
 * fallbacks to the walk-away, each in its own colour. Notes and fallbacks are left out when empty,
 * whereas the two outer stances show a dash.
 */
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { cn } from '#core/ui/cn.ts'
import { clauseTypeLabels } from '#lib/contracts/contracts.ts'
import type { PlaybookPosition } from './playbooks.ts'

interface StanceProps {
  title: string
  /**
   * Classes for the colour of the heading; wash holds those for the box behind the text.
   */
  ink: string
  wash: string
  children: ReactNode
}

/**
 * Keeps the line breaks of the text as typed, and breaks long words so that they don't widen the
 * card.
 */
const Stance = ({ title, ink, wash, children }: StanceProps) => (
  <div className="flex flex-col gap-1">
    <h3 className={cn('font-medium text-xs', ink)}>{title}</h3>
    <div className={cn('wrap-anywhere whitespace-pre-wrap rounded-md px-3 py-2', wash)}>
      {children}
    </div>
  </div>
)

/** What to aim for in one clause, and how far to give way. */
export function PlaybookPositionCard({
  position,
  index,
}: {
  position: PlaybookPosition
  /**
   * Counted from zero, and shown one higher.
   */
  index: number
}) {
  // The count in the title is the preferred stance plus the fallbacks: two fallbacks give "3
  // positions". The walk-away isn't counted.
  const { clause_type, preferred, acceptable, walk_away, notes } = position
  return (
    <Collapsible
      className="rounded-lg border px-3 py-1.5"
      title={
        <span className="flex min-w-0 flex-1 items-center gap-2">
          <Badge tone="outline">{String(index + 1)}</Badge>
          <span className="min-w-0 flex-1 truncate">
            {clauseTypeLabels[clause_type] ?? clause_type}
          </span>
          <Badge>{`${acceptable.length + 1} positions`}</Badge>
        </span>
      }
    >
      <div className="flex flex-col gap-3">
        <Stance title="Preferred" ink="text-success" wash="bg-success-tint">
          {preferred || '—'}
        </Stance>
        {acceptable.length > 0 && (
          <div className="flex flex-col gap-1">
            <h3 className="font-medium text-warning text-xs">Acceptable</h3>
            {acceptable.map((text) => (
              <p
                key={text}
                className="wrap-anywhere whitespace-pre-wrap rounded-md bg-warning-tint px-3 py-2"
              >
                {text}
              </p>
            ))}
          </div>
        )}
        <Stance title="Walk-Away" ink="text-destructive" wash="bg-destructive-tint">
          {walk_away || '—'}
        </Stance>
        {notes && <p className="text-muted-foreground italic">💡 {notes}</p>}
      </div>
    </Collapsible>
  )
}
