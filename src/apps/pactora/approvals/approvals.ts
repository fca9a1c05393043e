/*
 * Reads a workspace's contract approvals and sends every change to them through database
 * functions. One paged query lists the approvals by filter and a second reads the counts;
 * useContractApprovals joins the two and follows live rows for both tables. The writers all go
 * through write with the same list of changed tables, which includes the two that the queries name
 * in their own tables lists.
 */
import { infiniteQueryOptions, useInfiniteQuery, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { usePactora } from '../parts/usePactora.ts'

export type ContractApproval = Row<'pactora_approvals'>

/**
 * The picked fields repeat the column names in the select text of approvalPages, so a field added
 * here has to be added there too.
 */
export interface ListedApproval extends ContractApproval {
  contract: Pick<
    Row<'pactora_contracts'>,
    'id' | 'title' | 'contract_type' | 'value' | 'currency' | 'workspace_id'
  >
}

/** The approvals of one contract, the latest first. */
export const approvalsOfContract = defineRecords({
  table: 'pactora_approvals',
  key: 'pactora-approvals-of',
  scope: 'contract_id',
  order: [
    ['created_at', 'desc'],
    ['sequence', 'asc'],
  ],
})

/** "mine" waits for the reader, "open" for anybody. */
export type ApprovalFilter = 'mine' | 'open' | 'closed'

/**
 * Serves as the width of each range and as the test for the last page, so both have to use the
 * same number.
 */
const pageSize = 200

/**
 * Waits until workspace and reader are both known. The reader is part of the key because "mine"
 * gives different rows to different people.
 */
const approvalPages = (workspaceId: string | undefined, userId = '', filter: ApprovalFilter) =>
  infiniteQueryOptions({
    queryKey: ['pactora-approvals', workspaceId ?? null, filter, userId],
    meta: { tables: ['pactora_approvals', 'pactora_contracts'] },
    enabled: Boolean(workspaceId && userId),
    initialPageParam: 0,
    // The next page starts at a row offset: after two full pages that is 2 * 200 = 400. A page of
    // 37 rows ends the list. Exactly 400 rows cost one more read, which comes back empty.
    getNextPageParam: (last: ListedApproval[], all) =>
      last.length < pageSize ? undefined : all.length * pageSize,
    // Keeps the former rows on display while a new filter loads, instead of falling back to no
    // data.
    placeholderData: (before) => before,
    queryFn: async ({ pageParam: from, signal }): Promise<ListedApproval[]> => {
      // The workspace is a column of the contract, not of the approval. With !inner the condition
      // drops approvals of other workspaces; a plain join would keep them and leave their contract
      // null.
      let query = supabase
        .from('pactora_approvals')
        .select(
          '*, contract:pactora_contracts!inner(id, title, contract_type, value, currency, workspace_id)',
        )
        .eq('contract.workspace_id', workspaceId ?? '')
      // "closed" is the negation of "open", so a status that is neither pending nor waiting lands
      // there. "mine" leaves out approvals that are still waiting.
      if (filter === 'mine') query = query.match({ approver_id: userId, status: 'pending' })
      else if (filter === 'open') query = query.in('status', ['pending', 'waiting'])
      else query = query.not('status', 'in', '(pending,waiting)')
      // Approvals can share a created_at, so id settles their order; without it a row could appear
      // on two pages or on none. The range includes both ends: 0 to 199, then 200 to 399.
      return (
        dataOf(
          await query
            .order('created_at', { ascending: false })
            .order('id')
            .range(from, from + pageSize - 1)
            .abortSignal(signal),
        ) ?? []
      )
    },
  })

const approvalFigures = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['pactora-approval-figures', workspaceId ?? null],
    tables: ['pactora_approvals', 'pactora_contracts'],
    enabled: Boolean(workspaceId),
    read: async () => {
      // The result is read as a plain object, and each figure has 0 as its fallback.
      const figures = readObject(
        await callDatabase('contract_approval_figures', { p_workspace_id: workspaceId ?? '' }),
      )
      const count = (key: string) => readNumber(figures[key], 0)
      return {
        total: count('total'),
        pending: count('pending'),
        approved: count('approved'),
        rejected: count('rejected'),
        changesRequested: count('changes_requested'),
        myPending: count('my_pending'),
      }
    },
  })

/** What a workspace was asked to approve, and what stands open. */
export function useContractApprovals(filter: ApprovalFilter) {
  const { workspaceId, userId } = usePactora()
  const query = useInfiniteQuery(approvalPages(workspaceId, userId, filter))
  // Approvals are followed by the reader's own approver_id, contracts by their workspace.
  useLiveRows(['pactora_approvals'], 'approver_id', userId)
  useLiveRows(['pactora_contracts'], 'workspace_id', workspaceId)
  const stats = useQuery(approvalFigures(workspaceId))
  // flat builds a new array on each call, so the memo keeps the same one until the pages change.
  // It stays undefined before the first page, which tells loading from empty.
  const data = useMemo(() => query.data?.pages.flat(), [query.data])
  // readOn exists just while another page is left, so its presence tells the caller whether to
  // offer more.
  return {
    query: { data, error: query.error, refetch: query.refetch },
    readOn: query.hasNextPage ? () => query.fetchNextPage() : undefined,
    stats: stats.data,
  }
}

/**
 * Handed over in shorthand, so the constant's name is also the name of the database argument.
 */
const p_table = 'pactora_approvals'
const changes = ['pactora_approvals', 'pactora_contracts', 'history'] as const

/**
 * One call asks all approvers. A null due date leaves p_due_date out of the call instead of
 * sending null.
 */
export const createApproval = (contractId: string, approverIds: string[], dueDate: string | null) =>
  write({
    run: () =>
      callDatabase('ask_contract_approval', {
        p_contract_id: contractId,
        p_approver_ids: approverIds,
        ...(dueDate && { p_due_date: dueDate }),
      }),
    changes,
    success: 'Approval request created',
    failure: 'Failed to create approval',
  })

export type ApprovalDecision = 'approved' | 'rejected' | 'changes_requested'

interface Decided {
  id: string
  status: ApprovalDecision
  comments?: string
  /** The one that the reader has seen. */
  revision: number
}

/**
 * Pass the revision of the row on screen, not one read afresh: it tells the database which state
 * the decision was made on.
 */
export const decideApproval = ({ id, status, comments = '', revision }: Decided) =>
  write({
    run: () =>
      callDatabase('decide_approval', {
        p_table,
        p_id: id,
        p_status: status,
        p_revision: revision,
        p_comments: comments,
      }),
    changes,
    success: 'Approval decision recorded',
    failure: 'Failed to update approval',
  })

export const delegateApproval = ({ id, delegateTo }: { id: string; delegateTo: string }) =>
  write({
    run: () => callDatabase('delegate_approval', { p_table, p_id: id, p_to: delegateTo }),
    changes,
    success: 'Approval delegated',
    failure: 'Failed to delegate',
  })

/** Takes back what is still open. Decisions stay. */
export const withdrawApproval = (contractId: string) =>
  write({
    // Takes the contract's id, not an approval's, so one call covers the contract's whole request.
    run: () => callDatabase('withdraw_approval', { p_table, p_record_id: contractId }),
    changes,
    success: 'Approval removed',
    failure: 'Failed to delete approval',
  })
