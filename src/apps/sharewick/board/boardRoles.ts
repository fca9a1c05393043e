import type { Tone } from '#core/ui/Badge.tsx'

export const boardRoles: { value: string; label: string; tone: Tone }[] = [
  { value: 'chair', label: 'Chair', tone: 'primary' },
  { value: 'director', label: 'Director', tone: 'neutral' },
  { value: 'observer', label: 'Observer', tone: 'outline' },
  { value: 'secretary', label: 'Secretary', tone: 'outline' },
]

export const committees = ['Audit', 'Compensation', 'Nomination', 'Risk']

/** Observers and the secretary sit with the board without a vote. */
export const votes = ({ role }: { role: string }) => !['observer', 'secretary'].includes(role)

/** A role that this list doesn't know is shown as a director's. */
export const roleOf = (role: string) =>
  boardRoles.find(({ value }) => value === role) ?? boardRoles[1]!
