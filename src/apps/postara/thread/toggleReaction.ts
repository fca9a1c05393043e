export interface Reaction {
  emoji: string
  count: number
  /** One of them is the reader's own. */
  reacted: boolean
}

/** Adds the reader's own reaction, or takes it away again. */
export function toggleReaction(reactions: readonly Reaction[], emoji: string): Reaction[] {
  if (!reactions.some((each) => each.emoji === emoji))
    return [...reactions, { emoji, count: 1, reacted: true }]
  return reactions
    .map((each) =>
      each.emoji === emoji
        ? { emoji, count: each.count + (each.reacted ? -1 : 1), reacted: !each.reacted }
        : each,
    )
    .filter(({ count }) => count > 0)
}
