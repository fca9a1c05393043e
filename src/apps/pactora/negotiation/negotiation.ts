/*
 * Holds the data side of negotiations: the row types, the labels for statuses and kinds of change,
 * the record definitions for rounds and redlines, and the counts the progress panel shows. Rounds
 * are listed by contract and redlines by round, so a contract's id leads to its rounds and a
 * round's id to its redlines.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'

export type NegotiationRound = Row<'pactora_negotiation_rounds'>
export type Redline = Row<'pactora_redlines'>

export const roundStatuses = {
  open: { label: 'Open', tone: 'primary' },
  agreed: { label: 'Agreed', tone: 'success' },
  rejected: { label: 'Rejected', tone: 'destructive' },
  withdrawn: { label: 'Withdrawn', tone: 'neutral' },
} as const

export type RoundStatus = keyof typeof roundStatuses

export const changeTypes = {
  modification: { label: 'Modification' },
  addition: { label: 'Addition' },
  deletion: { label: 'Deletion' },
  comment: { label: 'Comment' },
} as const

/** A contract's rounds, in their order. */
export const rounds = defineRecords({
  table: 'pactora_negotiation_rounds',
  key: 'pactora-negotiation-rounds',
  scope: 'contract_id',
  order: [['round_number', 'asc']],
  messages: { updated: 'Round status updated', refused: 'Failed to update round' },
  alsoChanges: ['history'],
})

/**
 * Starts a round through a database function, not through the rounds records. Without a title,
 * p_title is left out of the arguments altogether, while an empty title is still sent.
 */
export const createRound = (contractId: string, title?: string, notes = '') =>
  write({
    run: () =>
      callDatabase('start_negotiation_round', {
        p_contract_id: contractId,
        p_notes: notes,
        ...(title !== undefined && { p_title: title }),
      }),
    changes: ['pactora_negotiation_rounds', 'pactora_contracts', 'history'],
    success: 'Negotiation round created',
    failure: 'Failed to create round',
  })

/** What one round asks to change. */
export const redlines = defineRecords({
  table: 'pactora_redlines',
  key: 'pactora-redlines',
  scope: 'round_id',
  order: [
    ['position', 'asc'],
    ['created_at', 'asc'],
  ],
  messages: {
    added: 'Redline added',
    removed: 'Redline removed',
    notAdded: 'Failed to add redline',
    notRemoved: 'Failed to delete redline',
  },
  alsoChanges: ['history'],
})

/**
 * Each count goes over the whole list by itself, and status and side are counted apart. Two
 * accepted redlines of ours and one pending of theirs give total 3, accepted 2, pending 1, ours 2
 * and theirs 1. An empty list gives zeros throughout.
 */
export function redlineStats(all: readonly Redline[]) {
  const count = (holds: (redline: Redline) => boolean) => all.filter(holds).length
  return {
    total: all.length,
    pending: count(({ status }) => status === 'pending'),
    accepted: count(({ status }) => status === 'accepted'),
    rejected: count(({ status }) => status === 'rejected'),
    ours: count(({ party_side }) => party_side === 'ours'),
    theirs: count(({ party_side }) => party_side === 'theirs'),
  }
}

/**
 * Taken from the function's result, so a count added there reaches the progress panel's type by
 * itself.
 */
export type RedlineStats = ReturnType<typeof redlineStats>
