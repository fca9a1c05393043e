import { useQuery } from '@tanstack/react-query'
import { type Row, supabase, type TableName } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { useAuth } from '#core/session/AuthProvider.tsx'
import {
  type ApprovalDecision,
  applyApprovalDecision,
  mayDecide,
  validateApprovalRule,
} from '#lib/trade/approvals.ts'
import { useCompanyContext } from '../../frame/FinanceAppState.tsx'
import { financeToast } from '../../kit/financeToast.ts'
import { useOptimisticListMutation } from '../../kit/useOptimisticListMutation.ts'

export const approvalRules = defineRecords({
  table: 'ledgra_approval_rules',
  key: 'fiscora-approval-rules',
  scope: 'company_id',
  order: [['min_amount', 'asc']],
  messages: { added: 'Rule created', removed: 'Rule deleted' },
  alsoChanges: ['ledgra_audit_log'],
})

export type FinanceApprovalRule = Row<'ledgra_approval_rules'>
export type FinanceApprovalRequest = Omit<Row<'ledgra_approval_requests'>, 'decisions'> & {
  decisions: ApprovalDecision[]
  /** Of the document: its number, and whom it is from. */
  number?: string
  contact_name?: string | null
}

const changes: TableName[] = [
  'ledgra_approval_requests',
  'ledgra_purchase_orders',
  'ledgra_expenses',
  'ledgra_reimbursement_runs',
  'ledgra_journal_entries',
  'ledgra_audit_log',
]
const live = ['ledgra_approval_requests'] as const

/** Nobody reads further back than this. */
const mostRequests = 500

const readRequests = (rows: Row<'ledgra_approval_requests'>[] | null) =>
  (rows ?? []) as unknown as FinanceApprovalRequest[]

const requestsOf = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-approval-requests', companyId],
    tables: [
      'ledgra_approval_requests',
      'ledgra_bills',
      'ledgra_purchase_orders',
      'ledgra_expenses',
      'ledgra_reimbursement_runs',
    ],
    enabled: companyId !== null,
    read: async (signal) => {
      const requests = readRequests(
        dataOf(
          await supabase
            .from('ledgra_approval_requests')
            .select()
            .eq('company_id', companyId!)
            .order('created_at', { ascending: false })
            .order('id')
            .limit(mostRequests)
            .abortSignal(signal),
        ),
      )
      const ids = (type: string) =>
        requests.filter((each) => each.document_type === type).map((each) => each.document_id)
      const contact = 'contact:ledgra_contacts (name)'
      const [bills, orders, expenses, runs] = await Promise.all([
        inParts(ids('bill'), (some) =>
          supabase
            .from('ledgra_bills')
            .select(`id, number:bill_number, ${contact}`)
            .in('id', some)
            .abortSignal(signal),
        ),
        inParts(ids('purchase_order'), (some) =>
          supabase
            .from('ledgra_purchase_orders')
            .select(`id, number:po_number, ${contact}`)
            .in('id', some)
            .abortSignal(signal),
        ),
        inParts(ids('expense'), (some) =>
          supabase
            .from('ledgra_expenses')
            .select(`id, number:description, ${contact}`)
            .in('id', some)
            .abortSignal(signal),
        ),
        inParts(ids('reimbursement'), (some) =>
          supabase
            .from('ledgra_reimbursement_runs')
            .select('id, number:run_number')
            .in('id', some)
            .abortSignal(signal),
        ),
      ])
      const documents = new Map(
        [...bills, ...orders, ...expenses, ...runs.map((run) => ({ ...run, contact: null }))].map(
          (each) => [each.id, each],
        ),
      )
      return requests.map((request) => {
        const document = documents.get(request.document_id)
        return { ...request, number: document?.number, contact_name: document?.contact?.name }
      })
    },
  })

/** The latest request for a document, or null. */
export const requestOf = (documentId: string | undefined) =>
  tableQuery({
    key: ['fiscora-approval-request', documentId ?? null],
    tables: ['ledgra_approval_requests'],
    enabled: documentId !== undefined,
    read: async (signal) =>
      readRequests(
        dataOf(
          await supabase
            .from('ledgra_approval_requests')
            .select()
            .eq('document_id', documentId!)
            .order('created_at', { ascending: false })
            .limit(1)
            .abortSignal(signal),
        ),
      )[0] ?? null,
  })

export const askForApproval = (kind: 'bill' | 'purchase_order', id: string) =>
  write({
    run: () => callDatabase('ledgra_ask_for_approval', { p_kind: kind, p_id: id }),
    changes,
    success: 'Submitted for approval',
  })

interface Decision {
  id: string
  decision: 'approved' | 'rejected'
  comment?: string
}

/** Records a decision; lists of requests show it at once. */
export function useDecide() {
  const { user } = useAuth()
  const { mutateAsync } = useOptimisticListMutation<FinanceApprovalRequest, Decision>({
    listQueryKey: ['fiscora-approval-requests'],
    applyOptimistic: (list, { id, decision, comment }) =>
      list.map((request) =>
        request.id === id && user && mayDecide(request, user.id, request.mode)
          ? {
              ...request,
              ...applyApprovalDecision({
                request,
                userId: user.id,
                decision,
                comment,
                mode: request.mode === 'parallel' ? 'parallel' : 'sequential',
              }),
            }
          : request,
      ),
    mutationFn: ({ id, decision, comment }) =>
      write({
        run: () =>
          callDatabase('ledgra_decide_approval', {
            p_request_id: id,
            p_decision: decision,
            ...(comment && { p_comment: comment }),
          }),
        changes,
        success: 'Decision recorded',
      }),
  })
  return mutateAsync
}

type NewRule = Pick<FinanceApprovalRule, 'name' | 'document_type' | 'approver_ids'> &
  Partial<Pick<FinanceApprovalRule, 'min_amount' | 'max_amount' | 'mode' | 'is_active'>>

/** The company's rules and requests, and everything that is done with them. */
export function useApprovals() {
  const { companyId } = useCompanyContext()
  const { user } = useAuth()
  const ruleList = approvalRules.useList(companyId)
  const requestQuery = useQuery(requestsOf(companyId))
  const requests = requestQuery.data ?? []
  const decide = useDecide()
  useLiveRows(live, 'company_id', companyId)

  const toggle = useOptimisticListMutation<
    FinanceApprovalRule,
    Pick<FinanceApprovalRule, 'id' | 'is_active'>
  >({
    listQueryKey: ['fiscora-approval-rules'],
    applyOptimistic: (list, { id, is_active }) =>
      list.map((rule) => (rule.id === id ? { ...rule, is_active } : rule)),
    mutationFn: ({ id, is_active }) => approvalRules.update({ id, is_active }),
  })

  const count = (status: string) => requests.filter((each) => each.status === status).length
  return {
    rules: ruleList.rows,
    ruleQuery: ruleList.query,
    requests,
    requestQuery,
    isLoading: ruleList.isLoading || requestQuery.isLoading,
    stats: {
      mine: requests.filter((request) => mayDecide(request, user?.id, request.mode)).length,
      pending: count('pending'),
      approved: count('approved'),
      rejected: count('rejected'),
    },
    createRule: async (rule: NewRule) => {
      try {
        if (!companyId) throw new Error('Missing company')
        const [issue] = validateApprovalRule(rule)
        if (issue) throw new Error(issue.message)
      } catch (cause) {
        financeToast.error(cause)
        throw cause
      }
      return approvalRules.add({ company_id: companyId, ...rule })
    },
    toggleRule: (id: string, is_active: boolean) => toggle.mutateAsync({ id, is_active }),
    deleteRule: approvalRules.remove,
    decide,
  }
}
