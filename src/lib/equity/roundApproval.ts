/**
 * A round may close at once, or wait until someone has approved each of its SAFE conversions. What
 * was entered is kept with the request and used as it stands when the last one is approved.
 */

import { plural } from '#lib/text.ts'
import type { NewId, Planned } from './capTablePlan.ts'
import type { Notice } from './exerciseGrant.ts'
import { planRoundClose, type RoundClosePlan, type RoundCloseRecords } from './planRoundClose.ts'
import type { Stored } from './records.ts'
import type { RoundCloseRequest, SafeConversionDecision } from './roundClose.ts'

export interface RoundClosing {
  id: string
  round_id: string
  request: RoundCloseRequest
  /** When it was sent for approval. */
  created_at: string
}

export interface ConversionRequest {
  id: string
  closing_id: string | null
  round_id: string | null
  status: string
}

type RequestWrite = { id: string; seen: string | null; status: string } & Record<string, unknown>

/** The plan of the closed round, or only what changes while it waits. */
export interface ClosingPlan extends Partial<Omit<RoundClosePlan, 'rounds'>> {
  rounds: { id: string; seen: string | null; status: string }[]
  closings?: (Omit<RoundClosing, 'created_at'> & { seen: null })[]
  conversionRequests: RequestWrite[]
  notifications?: Notice[]
}

export interface ClosingRecords extends RoundCloseRecords {
  conversionRequests: readonly Stored<ConversionRequest>[]
}

const change = (
  { id, updated_at }: Stored<ConversionRequest>,
  status: string,
  reason?: string,
): RequestWrite => ({ id, seen: updated_at, status, decision_reason: reason?.trim() || null })

const isPending = ({ status }: ConversionRequest) => status === 'pending'

/** Closes a round, or asks for approval first. Either way an earlier request for it is withdrawn. */
export function planClosing(
  request: RoundCloseRequest,
  records: ClosingRecords,
  newId: NewId,
): Planned<ClosingPlan> {
  // Nobody should be asked to approve what can't be done.
  const { plan, problem } = planRoundClose(request, records, newId)
  if (!plan) return { problem }
  const withdrawn = records.conversionRequests
    .filter((row) => row.round_id === request.round_id && isPending(row))
    .map((row) => change(row, 'withdrawn', 'Replaced by a new closing'))

  const round = records.rounds.find(({ id }) => id === request.round_id)
  // What joins a closed round doesn't hold it up.
  const closingId = request.needs_approval && round?.status !== 'closed' ? newId() : null
  const asked = request.safe_decisions.map((decision: SafeConversionDecision) => ({
    id: newId(),
    seen: null,
    closing_id: closingId,
    round_id: request.round_id,
    safe_id: decision.safe_id,
    proposed_shares: decision.shares,
    proposed_price_per_share: decision.price_per_share,
    shareholder_name: decision.shareholder_name,
    shareholder_email: decision.shareholder_email,
    ...(closingId
      ? { status: 'pending' }
      : { status: 'approved', decision_reason: 'Closed without separate approval' }),
  }))
  const conversionRequests = [...withdrawn, ...asked]
  if (!closingId) return { plan: { ...plan, conversionRequests } }
  return {
    plan: {
      notifications: [
        {
          type: 'conversion_approval',
          title: `${round?.name ?? 'A round'} waits for approval`,
          message: `${plural(asked.length, 'conversion')} to be approved by a workspace admin.`,
          severity: 'warning',
          related_entity_type: 'round',
          related_entity_id: request.round_id,
          action_url: '#view=rounds',
        },
      ],
      rounds: plan.rounds
        .filter(({ id }) => id === request.round_id)
        .map(({ id, seen }) => ({ id, seen, status: 'closing' })),
      closings: [{ id: closingId, seen: null, round_id: request.round_id, request }],
      conversionRequests,
    },
  }
}

export interface ConversionDecision {
  /** Conversions of one closing. */
  requestIds: readonly string[]
  approve: boolean
  reason?: string
}

/** Decides conversions. The last approval closes the round; a refusal ends the request as a whole. */
export function planConversionDecision(
  { requestIds, approve, reason }: ConversionDecision,
  closing: RoundClosing,
  records: ClosingRecords,
  newId: NewId,
): Planned<ClosingPlan> {
  const requests = records.conversionRequests.filter((row) => row.closing_id === closing.id)
  const decided = requests.filter((row) => requestIds.includes(row.id) && isPending(row))
  if (decided.length !== new Set(requestIds).size) {
    return { problem: 'This conversion has been decided already.' }
  }
  const waiting = requests.filter((row) => isPending(row) && !decided.includes(row))
  const conversionRequests = decided.map((row) =>
    change(row, approve ? 'approved' : 'declined', reason),
  )
  // Written with every decision: of two that are made at once, each could take the other's conversion
  // for the last one, and nobody would close the round.
  const rounds = records.rounds
    .filter(({ id }) => id === closing.round_id)
    .map(({ id, updated_at }) => ({ id, seen: updated_at, status: approve ? 'closing' : 'open' }))
  if (!approve) {
    const ended = waiting.map((row) => change(row, 'withdrawn', 'Another conversion was declined'))
    return { plan: { rounds, conversionRequests: [...conversionRequests, ...ended] } }
  }
  if (waiting.length > 0) return { plan: { rounds, conversionRequests } }
  const { plan, problem } = planRoundClose(closing.request, records, newId)
  return plan ? { plan: { ...plan, conversionRequests } } : { problem }
}

/** The first requests name no versions of their SAFEs: these had the last one of before they were sent. */
export function withVersions(
  { request, created_at: sent }: Pick<RoundClosing, 'request' | 'created_at'>,
  safes: readonly { id: string; updated_at: string }[],
): RoundCloseRequest {
  const versions = new Map(safes.map((safe) => [safe.id, safe.updated_at]))
  const seenBy = (id: string) => {
    const version = versions.get(id) ?? sent
    return Date.parse(version) > Date.parse(sent) ? sent : version
  }
  return {
    ...request,
    safe_decisions: request.safe_decisions.map((decision) => ({
      ...decision,
      seen: decision.seen ?? seenBy(decision.safe_id),
    })),
  }
}
