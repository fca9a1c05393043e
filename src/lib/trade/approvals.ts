import type { ValidationIssue } from '../ledger/issue.ts'

export const approvalTypes = ['purchase_order', 'bill', 'expense', 'reimbursement'] as const

export interface ApprovalRule {
  id: string
  document_type: string
  min_amount: number | null
  max_amount: number | null
  approver_ids: readonly string[]
  is_active: boolean
}

export interface ApprovalDecision {
  user_id: string
  decision: 'approved' | 'rejected'
  comment: string | null
  at: string
  level: number
}

export interface ApprovalRequest {
  status: string
  approver_ids: readonly string[]
  current_level: number
  decisions: readonly ApprovalDecision[]
  /** Who put the document up. */
  created_by?: string | null
}

type Mode = 'sequential' | 'parallel'

/** The rule an amount falls under: the highest threshold, then the narrowest range. The database has the same. */
export function pickApprovalRule<Rule extends ApprovalRule>(
  rules: readonly Rule[],
  type: string,
  amount: number,
): Rule | null {
  if (!Number.isFinite(amount)) return null
  const least = (rule: Rule) => rule.min_amount ?? 0
  const width = (rule: Rule) =>
    rule.max_amount === null ? Number.POSITIVE_INFINITY : rule.max_amount - least(rule)
  const [first = null] = rules
    .filter(
      (rule) =>
        rule.is_active &&
        rule.document_type === type &&
        rule.approver_ids.length > 0 &&
        amount >= least(rule) &&
        (rule.max_amount === null || amount <= rule.max_amount),
    )
    .sort(
      (a, b) =>
        least(b) - least(a) ||
        (width(a) === width(b) ? a.id.localeCompare(b.id) : width(a) - width(b)),
    )
  return first
}

interface RuleInput {
  name: string
  document_type: string
  approver_ids: readonly string[]
  min_amount?: number | null
  max_amount?: number | null
  mode?: string | null
}

export function validateApprovalRule(rule: RuleInput): ValidationIssue[] {
  const least = rule.min_amount ?? 0
  const checks: [wrong: boolean, code: string, message: string][] = [
    [!rule.name.trim(), 'missing_name', 'Rule name is required.'],
    [!rule.document_type.trim(), 'missing_document_type', 'Pick a document type.'],
    [rule.approver_ids.length === 0, 'no_approvers', 'Add at least one approver.'],
    [
      !(Number.isFinite(least) && least >= 0),
      'negative_min',
      'Minimum amount must be zero or positive.',
    ],
    [
      typeof rule.max_amount === 'number' &&
        Number.isFinite(rule.max_amount) &&
        rule.max_amount < least,
      'max_less_than_min',
      'Maximum must be greater than or equal to minimum.',
    ],
    [
      Boolean(rule.mode) && rule.mode !== 'sequential' && rule.mode !== 'parallel',
      'invalid_mode',
      'Mode must be "sequential" or "parallel".',
    ],
  ]
  return checks.filter(([wrong]) => wrong).map(([, code, message]) => ({ code, message }))
}

/** Whether it is this person's turn. Nobody decides on what they put up themselves. */
export function mayDecide(
  { status, approver_ids, current_level, decisions, created_by }: ApprovalRequest,
  userId: string | undefined,
  mode: string = 'sequential',
): boolean {
  if (!userId || status !== 'pending' || created_by === userId) return false
  return mode === 'parallel'
    ? approver_ids.includes(userId) && !decisions.some(({ user_id }) => user_id === userId)
    : approver_ids[current_level] === userId
}

interface DecisionInput {
  request: ApprovalRequest
  userId: string
  decision: ApprovalDecision['decision']
  comment?: string | null
  mode?: Mode
  now?: string
}

/** A request after one more decision. One rejection rejects it, whatever the mode. */
export function applyApprovalDecision({
  request,
  userId,
  decision,
  comment,
  mode = 'sequential',
  now = new Date().toISOString(),
}: DecisionInput) {
  if (!mayDecide(request, userId, mode)) {
    throw new Error('You are not authorized to decide on this request right now.')
  }
  const { approver_ids, current_level } = request
  const decisions = [
    ...request.decisions,
    { user_id: userId, decision, comment: comment || null, at: now, level: current_level },
  ]
  const isStep = decision === 'approved' && mode === 'sequential'
  const level = isStep ? current_level + 1 : current_level
  const approvals = decisions.filter((each) => each.decision === 'approved').length
  const isDone = (mode === 'sequential' ? level : approvals) >= approver_ids.length
  const status = decision === 'rejected' ? 'rejected' : isDone ? 'approved' : 'pending'
  return {
    decisions,
    current_level: level,
    status,
    completed_at: status === 'pending' ? null : now,
  }
}

const refusals: Record<string, string> = {
  rejected: 'Approval was rejected. Edit and resubmit to try again.',
  cancelled: 'Approval was cancelled. Resubmit to continue.',
}

/** Whether a document may be posted, and what to say about it. Administrators pass, knowingly. */
export function checkPostingApproval({
  requirement,
  request,
  isAdmin,
}: {
  requirement: { needsApproval: boolean }
  request?: { status: string } | null
  isAdmin: boolean
}) {
  const answer = (canPost: boolean, reason: string, message: string, overriding = false) => ({
    canPost,
    reason,
    message,
    overriding,
  })
  if (!requirement.needsApproval) return answer(true, 'ok', 'No approval required.')
  if (!request) {
    return isAdmin
      ? answer(
          true,
          'needs_submission',
          'Admin override: posting without submitting for approval.',
          true,
        )
      : answer(false, 'needs_submission', 'Submit this bill for approval first.')
  }
  const { status } = request
  if (status === 'approved') return answer(true, 'ok', 'Approved.')
  if (isAdmin) {
    return answer(true, status, `Admin override: posting while approval is ${status}.`, true)
  }
  return refusals[status]
    ? answer(false, status, refusals[status])
    : answer(false, 'pending_approval', 'Awaiting approver decision.')
}

/** How far a request is. */
export function approvalProgress(
  request: ApprovalRequest | null | undefined,
  mode: string = 'sequential',
) {
  if (!request) {
    return { total: 0, approved: 0, hasRejection: false, currentApproverId: null, percent: 0 }
  }
  const { approver_ids, decisions, status, current_level } = request
  const total = approver_ids.length
  const approved = new Set(
    decisions.filter(({ decision }) => decision === 'approved').map(({ user_id }) => user_id),
  ).size
  return {
    total,
    approved,
    hasRejection: decisions.some(({ decision }) => decision === 'rejected'),
    currentApproverId:
      mode === 'sequential' && status === 'pending' ? (approver_ids[current_level] ?? null) : null,
    percent: total === 0 ? 0 : Math.min(100, Math.round((approved / total) * 100)),
  }
}
