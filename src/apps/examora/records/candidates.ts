/*
 * Reads and changes the candidates of a workspace, and the scorecards and notes that belong to one
 * candidate. Plain edits go through the record definitions, while adding several people at once is
 * a single database call that reports how many were new. Scorecards and notes are scoped by
 * candidate and not by workspace, so their lists need a candidate's id.
 */
import { useQuery } from '@tanstack/react-query'
import { type Json, type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { inParts } from '#core/data/inParts.ts'
import { tableQuery } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import { plural } from '#lib/text.ts'

export type AssessmentCandidate = Row<'examora_candidates'>

/** Twenty thousand come part by part. */
export const candidates = defineRecords({
  table: 'examora_candidates',
  key: 'examora-candidates',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: {
    added: 'Candidate added',
    updated: 'Candidate updated',
    removed: 'Candidate removed',
  },
  alsoChanges: ['examora_invitations', 'examora_results'],
})

export const useCandidate = (id: string | undefined) =>
  useQuery(
    tableQuery({
      key: ['examora-candidate', id ?? null],
      tables: ['examora_candidates'],
      enabled: Boolean(id),
      // An id that matches no row gives null and not an error, so a screen has to tell null from
      // data that is still loading.
      read: async (): Promise<AssessmentCandidate | null> =>
        dataOf(
          await supabase
            .from('examora_candidates')
            .select('*')
            .eq('id', id ?? '')
            .maybeSingle(),
        ),
    }),
  )

export const addCandidates = (
  workspaceId: string,
  people: readonly {
    name: string
    email: string
    tags?: string[]
    notes?: string
    status?: string
  }[],
) =>
  write({
    run: () =>
      callDatabase('examora_add_candidates', {
        p_workspace_id: workspaceId,
        p_people: people as unknown as Json,
      }),
    changes: ['examora_candidates'],
    // `count` is what the database reports, and may be less than what was asked. Of 5 people with
    // 2 known already it is 3, and the message reads "3 candidates added. The others were there
    // already."
    success: (count) =>
      count === people.length
        ? `${plural(count, 'candidate')} added`
        : `${plural(count, 'candidate')} added. The others were there already.`,
    failure: 'Failed to add candidate',
  })

export type ReviewerScorecard = Row<'examora_scorecards'>

export const scorecards = defineRecords({
  table: 'examora_scorecards',
  key: 'examora-scorecards',
  scope: 'candidate_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Scorecard saved', updated: 'Scorecard saved', removed: 'Scorecard deleted' },
})

export type CandidateNote = Row<'examora_candidate_notes'>

/**
 * Pinned notes come first, and within each group the newest. Only removing has a message of its
 * own here.
 */
export const notes = defineRecords({
  table: 'examora_candidate_notes',
  key: 'examora-candidate-notes',
  scope: 'candidate_id',
  order: [
    ['is_pinned', 'desc'],
    ['created_at', 'desc'],
  ],
  messages: { removed: 'Note deleted' },
})

export function useCandidateNotes(candidateId: string) {
  const { rows, query, isLoading } = notes.useList(candidateId)
  return {
    notes: rows,
    query,
    isLoading,
    addNote: notes.add,
    updateNote: notes.update,
    deleteNote: notes.remove,
  }
}

/** The ids of those who have these addresses. */
export async function findCandidates(
  workspaceId: string,
  emails: readonly string[],
): Promise<string[]> {
  const found = await inParts(
    emails.map((email) => email.toLowerCase()),
    (part) =>
      supabase
        .from('examora_candidates')
        .select('id')
        .eq('workspace_id', workspaceId)
        .in('email', part),
  )
  // Addresses without a candidate are left out, so the ids can be fewer than the emails and can't
  // be matched to them by position.
  return found.map(({ id }) => id)
}
