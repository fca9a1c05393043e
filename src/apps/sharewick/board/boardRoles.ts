import type { Tone } from '#core/ui/Badge.tsx'
import type { Day } from '#lib/day.ts'
import { boardTerm } from '#lib/equity/board.ts'

export const boardRoles: { value: string; label: string; tone: Tone }[] = [
  { value: 'chair', label: 'Chair', tone: 'primary' },
  { value: 'director', label: 'Director', tone: 'neutral' },
  { value: 'observer', label: 'Observer', tone: 'outline' },
  { value: 'secretary', label: 'Secretary', tone: 'outline' },
]

export const committees = ['Audit', 'Compensation', 'Nomination', 'Risk']

/** Observers and the secretary sit with the board without a vote. */
export const votes = ({ role }: { role: string }) => !['observer', 'secretary'].includes(role)

/** Who decides with the board today: a term that has ended ends the vote. */
export const sitsAndVotes = (
  seat: { role: string; term_end_date: Day | null },
  today: Day,
): boolean => votes(seat) && boardTerm(seat.term_end_date, today)?.state !== 'expired'

/** A role that this list doesn't know is shown as a director's. */
export const roleOf = (role: string) =>
  boardRoles.find(({ value }) => value === role) ?? boardRoles[1]!
