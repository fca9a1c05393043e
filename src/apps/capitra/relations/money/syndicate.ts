/*
 * Defines the records behind the syndicate planner: the candidates for a round, and the line-ups
 * kept from them. A preset stores only candidate ids, so applying it means setting the included
 * flag of the candidates and leaves their amounts alone. Both registers go through roundEntries,
 * which lets the planner list them by the same round id.
 */
import { Layers, Users } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { itemsField, linesField } from '../../parts/listFields.tsx'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/**
 * The keys are stored in a candidate's role, and the same table supplies the form choices and the
 * row badge.
 */
export const SYNDICATE_ROLES = looksOf({
  lead: { label: 'Lead', hue: 'emerald' },
  co_lead: { label: 'Co-Lead', hue: 'blue' },
  follow: { label: 'Follow', hue: 'amber' },
  strategic: { label: 'Strategic', hue: 'purple' },
})

/**
 * Rates one pairing of funds, not a candidate as a whole; the level of each compatibility item
 * holds one of these keys.
 */
export const COMPATIBILITY_LEVELS = looksOf({
  excellent: { label: 'Excellent', hue: 'emerald' },
  good: { label: 'Good', hue: 'blue' },
  neutral: { label: 'Neutral', hue: 'muted' },
  caution: { label: 'Caution', hue: 'amber' },
})

/** A fund that may fill a part of the round. Amounts are in the round's currency. */
export interface SyndicateCandidate {
  id: string
  name: string
  role: string
  /**
   * Decides whether the allocation counts towards the target. It is the one flag that is not
   * optional, and the form starts it as true, so a new candidate is in the line-up unless it is
   * unticked.
   */
  included: boolean
  minCheck?: number
  maxCheck?: number
  /**
   * What the candidate takes of this round, set apart from the check range: nothing in this
   * register compares it with minCheck or maxCheck. The planner counts a missing amount as 0.
   */
  allocatedAmount?: number
  mandateScore?: number
  boardSeat?: boolean
  proRata?: boolean
  strengths?: string[]
  concerns?: string[]
  /** How it gets along with others, by their names. */
  compatibility?: { id: string; name: string; level: string }[]
}

/**
 * Three fields are lists and are built by helpers: linesField for the strengths and concerns, and
 * itemsField for the compatibility rows with a name and a level.
 */
export const candidates = defineRegister({
  id: 'syndicate-candidate',
  noun: 'candidate',
  icon: Users,
  hint: 'Plan who fills the round, and how much each takes.',
  records: roundEntries<SyndicateCandidate>('syndicate_candidate'),
  fields: [
    { key: 'name', label: 'Fund', required: true },
    {
      key: 'role',
      label: 'Role',
      kind: 'choice',
      choices: choicesOf(SYNDICATE_ROLES),
      initial: 'follow',
    },
    { key: 'minCheck', label: 'Smallest check', kind: 'decimal' },
    { key: 'maxCheck', label: 'Largest check', kind: 'decimal' },
    { key: 'allocatedAmount', label: 'Takes of this round', kind: 'decimal' },
    { key: 'mandateScore', label: 'How well the round fits, 0 to 100', kind: 'number' },
    { key: 'included', label: 'In the line-up', kind: 'flag', initial: true },
    { key: 'boardSeat', label: 'Takes a board seat', kind: 'flag' },
    { key: 'proRata', label: 'Holds pro-rata rights', kind: 'flag' },
    linesField({ key: 'strengths', label: 'Strengths' }),
    linesField({ key: 'concerns', label: 'Concerns' }),
    itemsField(
      'Fund',
      [
        { key: 'name', label: 'Fund' },
        { key: 'level', label: 'Gets along', choices: choicesOf(COMPATIBILITY_LEVELS) },
      ],
      { key: 'compatibility', label: 'With the others' },
    ),
  ],
})

/** A line-up to come back to. */
export interface SyndicatePreset {
  id: string
  name: string
  description?: string
  /** The candidates' ids. */
  investors: string[]
}

/**
 * The form asks only for a name and a reason. The investors have no field here, so whoever adds a
 * preset must supply them, as SyndicateBuilder does by wrapping add.
 */
export const presets = defineRegister({
  id: 'syndicate-preset',
  noun: 'line-up',
  icon: Layers,
  hint: '',
  records: roundEntries<SyndicatePreset>('syndicate_preset'),
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'description', label: 'Why', isWide: true },
  ],
})
