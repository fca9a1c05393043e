/*
 * Defines the approval chains of a workspace and gathers the people they ask.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { isObject, readList } from '#lib/read.ts'
import { usePactora } from '../parts/usePactora.ts'

export type ApprovalChainRow = Row<'pactora_approval_chains'>

export const approvalChains = defineRecords({
  table: 'pactora_approval_chains',
  key: 'pactora-approval-chains',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
})

/** Everybody whom an active chain asks. */
export function useApprovers(): string[] {
  const { rows } = approvalChains.useList(usePactora().workspaceId)
  // Steps are stored loosely, so lists, objects and ids are each checked on the way.
  const steps = rows.filter(({ is_active }) => is_active).flatMap(({ steps }) => readList(steps))
  const people = steps.filter(isObject).flatMap(({ approver_ids }) => readList(approver_ids))
  // Somebody named in several steps or chains appears once, at the first place.
  return [...new Set(people.filter((id) => typeof id === 'string'))]
}
