/*
 * Holds the two registers behind the defense of the valuation: challenges with their answers, and
 * scenarios with the moves prepared for them. Each couples a record type, its storage through
 * roundEntries and the fields of its form. The two look tables serve twice, for the choices in the
 * challenge form and for the badges that are drawn beside a challenge.
 */
import { ShieldQuestion, Swords } from 'lucide-react'
import { defineRegister } from '#core/registers/register.ts'
import { linesField } from '../../parts/listFields.tsx'
import { choicesOf, looksOf } from '../../parts/looks.ts'
import { roundEntries } from '../../records/entries.ts'

/**
 * No type arguments are given here, as these looks carry no icon, only a label and a hue.
 */
export const CHALLENGE_FREQUENCY = looksOf({
  critical: { label: 'Critical', hue: 'rose' },
  common: { label: 'Common', hue: 'amber' },
  occasional: { label: 'Occasional', hue: 'blue' },
})

/**
 * Rates the founders' own answer and not the challenge. A new challenge starts as 'developing',
 * the last of the three.
 */
export const DEFENSE_STRENGTH = looksOf({
  strong: { label: 'Strong Defense', hue: 'emerald' },
  moderate: { label: 'Moderate Defense', hue: 'amber' },
  developing: { label: 'Developing', hue: 'blue' },
})

/** What somebody holds against the valuation, with the answer. */
export interface ValuationChallenge {
  id: string
  challenge: string
  frequency: string
  strength: string
  response: string
  /**
   * May be absent, so readers have to allow for undefined as well as for an empty list.
   */
  evidence?: string[]
}

export const challenges = defineRegister({
  id: 'challenge',
  noun: 'challenge',
  icon: ShieldQuestion,
  hint: 'What investors hold against your valuation, and how you answer.',
  records: roundEntries<ValuationChallenge>('valuation_challenge'),
  fields: [
    { key: 'challenge', label: 'What they say', required: true, isWide: true },
    {
      key: 'frequency',
      label: 'How often',
      kind: 'choice',
      choices: choicesOf(CHALLENGE_FREQUENCY),
      initial: 'common',
    },
    {
      key: 'strength',
      label: 'Your answer',
      kind: 'choice',
      choices: choicesOf(DEFENSE_STRENGTH),
      initial: 'developing',
    },
    { key: 'response', label: 'What you answer', kind: 'long' },
    linesField({ key: 'evidence', label: 'What proves it' }),
  ],
})

/** A move that an investor may make, with all that is prepared for it. */
export interface NegotiationPlay {
  id: string
  scenario: string
  investorPosition: string
  yourAnchor: string
  walkAwayPoint: string
  /**
   * One string for each move, edited through linesField like the evidence of a challenge.
   */
  tacticalMoves: string[]
  outcome: string
}

/**
 * Only the scenario is required, so the other texts can be empty when an entry is drawn.
 */
export const plays = defineRegister({
  id: 'play',
  noun: 'scenario',
  icon: Swords,
  hint: 'Think through what they may ask for, before they do.',
  records: roundEntries<NegotiationPlay>('negotiation_play'),
  fields: [
    { key: 'scenario', label: 'What may happen', required: true, isWide: true },
    { key: 'investorPosition', label: 'Their position', kind: 'long' },
    { key: 'yourAnchor', label: 'Your anchor', kind: 'long' },
    { key: 'walkAwayPoint', label: 'Where you walk away', kind: 'long' },
    linesField({ key: 'tacticalMoves', label: 'Tactical moves' }),
    { key: 'outcome', label: 'Expected outcome', kind: 'long' },
  ],
})
