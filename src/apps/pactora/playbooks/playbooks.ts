/*
 * Reads and writes the negotiation playbooks. Two record sets work on the same table and differ in
 * their messages, so that switching a playbook on or off is reported in its own words. Positions
 * are stored without a checked shape, so readers go through readPositions before they use them.
 */
import type { Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { readList, readObject, readText } from '#lib/read.ts'

export type NegotiationPlaybook = Row<'pactora_playbooks'>

export interface PlaybookPosition {
  clause_type: string
  preferred: string
  /** What may be accepted instead, the better first. */
  acceptable: string[]
  walk_away: string
  notes?: string
}

/**
 * Shared by both record sets; table, key and scope must stay equal for them to mean the same list.
 */
const listed = {
  table: 'pactora_playbooks',
  key: 'pactora-playbooks',
  scope: 'workspace_id',
  order: [['updated_at', 'desc']],
  untilShown: true,
} satisfies Parameters<typeof defineRecords<'pactora_playbooks'>>[0]

export const playbooks = defineRecords({
  ...listed,
  messages: {
    added: 'Playbook created',
    updated: 'Playbook updated',
    removed: 'Playbook deleted',
    notAdded: 'Failed to create playbook',
    refused: 'Failed to update',
    notRemoved: 'Failed to delete',
  },
})

const switched = defineRecords({
  ...listed,
  messages: { updated: 'Playbook status updated', refused: 'Failed to toggle' },
})

/**
 * Sends the one changed field, so the texts of the playbook aren't written back from an old row.
 */
export const toggleActive = (id: string, isActive: boolean) =>
  switched.update({ id, is_active: isActive })

/** As it reads now: whoever changes it afterwards takes the approval away. */
export const approvePlaybook = ({ id, updated_at }: NegotiationPlaybook) =>
  write({
    // p_seen is the updated_at of the row on screen, so pass the row that was read and not a newer
    // one.
    run: () => callDatabase('approve_playbook', { p_id: id, p_seen: updated_at }),
    changes: ['pactora_playbooks'],
    success: 'Playbook approved',
    failure: 'Failed to update',
  })

/**
 * Fills each gap with a default, so callers can join and print without checks. A position without
 * a clause type becomes "custom".
 */
export const readPositions = (positions: unknown): PlaybookPosition[] =>
  readList(positions).map((position) => {
    const { clause_type, preferred, acceptable, walk_away, notes } = readObject(position)
    return {
      clause_type: readText(clause_type, 'custom'),
      preferred: readText(preferred, ''),
      acceptable: readList(acceptable).map(String),
      walk_away: readText(walk_away, ''),
      notes: readText(notes, ''),
    }
  })

export function playbookStats(all: readonly NegotiationPlaybook[]) {
  // Drafted rows count too: five playbooks with two active leave three inactive.
  const active = all.filter(({ is_active }) => is_active).length
  return {
    total: all.length,
    active,
    inactive: all.length - active,
    approved: all.filter(({ approved_at }) => approved_at).length,
    totalPositions: all.reduce((sum, { positions }) => sum + readList(positions).length, 0),
  }
}
