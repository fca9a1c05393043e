/*
 * Reads, counts and changes the emoji reactions on the elements of one board. useElementReactions
 * keeps the rows under a query key made of the board's id, and summarize turns them into counts
 * for each element. toggleReaction writes to the table and at the same time describes the expected
 * rows for that same key, so the key there and in reactionsOf must stay equal.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useLiveRows } from '#core/data/liveRows.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import { useSlatewell } from '../parts/useSlatewell.ts'

export type ElementReaction = Row<'slatewell_element_reactions'>

export interface ReactionSummary {
  emoji: string
  count: number
  hasReacted: boolean
}

/**
 * The popover in ReactionMarks shows them in this order, six to a row.
 */
export const elementReactionEmojis = [
  '👍',
  '👎',
  '❤️',
  '🔥',
  '⭐',
  '🎉',
  '🤔',
  '👀',
  '✅',
  '❌',
  '💡',
  '🚀',
] as const

const table = 'slatewell_element_reactions'

const reactionsOf = (boardId: string) =>
  tableQuery({
    key: ['slatewell-reactions', boardId],
    tables: [table],
    // Rows are read in ranges, so their order has to be the same for each request. The id settles
    // it between rows with an equal created_at; without it a row could be skipped or come twice.
    read: (signal) =>
      readAll<ElementReaction>((from, to) =>
        supabase
          .from(table)
          .select()
          .eq('board_id', boardId)
          .order('created_at')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

/** Reactions by element, each emoji once, in the order in which they came. */
export function summarize(
  reactions: readonly ElementReaction[],
  userId: string,
): Map<string, ReactionSummary[]> {
  // Map.groupBy keeps the order of first appearance, which is where the order of the chips comes
  // from. Rows 👍 by A, 🔥 by B, 👍 by B give B the chips 👍 2 and 🔥 1, both marked as reacted.
  const byElement = Map.groupBy(reactions, ({ element_id }) => element_id)
  const entries = [...byElement].map(([id, some]) => {
    const groups = [...Map.groupBy(some, ({ emoji }) => emoji)]
    return [
      id,
      groups.map(([emoji, of]) => ({
        emoji,
        count: of.length,
        hasReacted: of.some(({ user_id }) => user_id === userId),
      })),
    ] as const
  })
  return new Map(entries)
}

/** What people think of a board's elements, one of each emoji by each of them. */
export function useElementReactions(boardId: string) {
  const { userId } = useSlatewell()
  useLiveRows([table], 'board_id', boardId)
  const { data: reactions = [] } = useQuery(reactionsOf(boardId))
  return {
    summaries: useMemo(() => summarize(reactions, userId), [reactions, userId]),
    toggleReaction(elementId: string, emoji: string) {
      const isOwn = (row: ElementReaction) =>
        row.element_id === elementId && row.user_id === userId && row.emoji === emoji
      // Whether to add or remove is settled once, from the rows of this render, and both the write
      // and the expected result follow it.
      const own = reactions.find(isOwn)
      return write({
        run: async () => {
          if (own) {
            dataOf(
              await supabase
                .from(table)
                .delete()
                .eq('element_id', elementId)
                .eq('user_id', userId)
                .eq('emoji', emoji),
            )
            return
          }
          const { error } = await supabase
            .from(table)
            .insert({ element_id: elementId, board_id: boardId, user_id: userId, emoji })
          // Another window of the same person was quicker.
          if (error && error.code !== '23505') throw error
        },
        changes: [table],
        failure: "Couldn't update reaction",
        expect: {
          key: ['slatewell-reactions', boardId],
          // The cache may still be undefined here. The provisional row goes last because rows are
          // sorted by created_at, and its temp- id only has to be distinct until the stored row is
          // read.
          update: (cached) => {
            const held = (cached ?? []) as ElementReaction[]
            if (own) return held.filter((row) => !isOwn(row))
            const row = {
              id: `temp-${Date.now()}`,
              element_id: elementId,
              board_id: boardId,
              user_id: userId,
              emoji,
            }
            return [...held, { ...row, created_at: new Date().toISOString() }]
          },
        },
      })
    },
  }
}
