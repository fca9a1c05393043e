/*
 * Defines the records of a workspace's approval chains and turns their loosely typed steps and
 * triggers into typed values. Two record sets share one definition and differ in their messages
 * alone.
 */
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { toast } from '#core/ui/toast.tsx'
import { readList, readNumber, readObject, readText } from '#lib/read.ts'

export type ApprovalChain = Row<'pactora_approval_chains'>

export interface ApprovalChainStep {
  /** "all" have to approve; otherwise one of them is enough. */
  approval_type: string
  approver_ids: string[]
}

export interface TriggerRules {
  contract_types?: string[]
  /** In the workspace's currency. */
  min_value?: number
  min_risk_score?: number
}

/**
 * Spread into both record sets below, so that table, key, scope and order can't drift apart.
 */
const listed = {
  table: 'pactora_approval_chains',
  key: 'pactora-approval-chains',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
} satisfies Parameters<typeof defineRecords<'pactora_approval_chains'>>[0]

export const chains = defineRecords({
  ...listed,
  messages: {
    added: 'Approval chain created',
    updated: 'Approval chain updated',
    removed: 'Approval chain deleted',
    notAdded: 'Failed to create chain',
    refused: 'Failed to update chain',
    notRemoved: 'Failed to delete chain',
  },
})

/**
 * Has its own refusal text for the switch and no success text, because toggleChainActive words
 * that by the outcome.
 */
const switched = defineRecords({ ...listed, messages: { refused: 'Failed to toggle chain' } })

export async function toggleChainActive(id: string, isActive: boolean) {
  // The toast follows the state that came back, not the one asked for. A rejected update ends the
  // function before it.
  const { is_active } = await switched.update({ id, is_active: isActive })
  toast.success(is_active ? 'Chain activated' : 'Chain deactivated')
}

/**
 * A step without a readable type falls back to "any", where one approver is enough.
 */
export const readSteps = (steps: unknown): ApprovalChainStep[] =>
  readList(steps).map((step) => {
    const { approval_type, approver_ids } = readObject(step)
    return {
      approval_type: readText(approval_type, 'any'),
      approver_ids: readList(approver_ids).map(String),
    }
  })

/**
 * Fills each gap, with an empty list or 0, so callers needn't test for missing rules.
 */
export function readTriggers(rules: unknown): Required<TriggerRules> {
  const { contract_types, min_value, min_risk_score } = readObject(rules)
  return {
    contract_types: readList(contract_types).map(String),
    min_value: readNumber(min_value, 0),
    min_risk_score: readNumber(min_risk_score, 0),
  }
}
