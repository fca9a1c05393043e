/*
 * Turns stored codes into labels and tones for badges and choices, and lays out labelled rows.
 * Both badges go through `lookOf`, so a code without an entry still gets a neutral one: `on_hold`
 * has its underscore replaced by a space and is then capitalized.
 */
import type { ReactNode } from 'react'
import { Badge, StatusBadge, type Tone } from '#core/ui/Badge.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { matterStatuses, partyRoles } from '#lib/legal/practice.ts'
import { capitalize } from '#lib/text.ts'

/**
 * The `undefined` makes a lookup admit that a code may have no entry, which the fallbacks below
 * answer.
 */
type Kinds = Record<string, { label: string; tone: Tone } | undefined>

/** What a stored value is called; one that nobody knows any more by its own name. */
export const lookOf = (kinds: Kinds, value: string): { label: string; tone: Tone } =>
  kinds[value] ?? { label: capitalize(value.replaceAll('_', ' ')), tone: 'neutral' }

export function MatterStatusBadge({ status }: { status: string }) {
  const { label, tone } = lookOf(matterStatuses, status)
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}

export function PartyRoleBadge({ role }: { role: string }) {
  const { label, tone } = lookOf(partyRoles, role)
  return <Badge tone={tone}>{label}</Badge>
}

/**
 * An entry that is undefined is still offered, under its raw key.
 */
export const optionsOf = (kinds: Kinds) =>
  Object.entries(kinds).map(([value, look]) => ({ value, label: look?.label ?? value }))

interface JurivaInfoRowProps {
  icon: Icon
  label: string
  value: ReactNode
}

/** A labelled value of a detail panel. */
export const JurivaInfoRow = ({ icon: RowIcon, label, value }: JurivaInfoRowProps) => (
  <div className="flex min-w-0 items-start gap-2">
    <RowIcon aria-hidden className="mt-0.5 size-3.5 shrink-0 text-muted-foreground" />
    <div className="min-w-0">
      <dt className="text-muted-foreground text-xs">{label}</dt>
      <dd className="truncate">{value}</dd>
    </div>
  </div>
)
