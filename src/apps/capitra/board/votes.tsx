/*
 * Reads, counts, edits and shows the votes on a resolution. Votes may be a list, a count in words
 * or nothing; `readVotes` brings all of them down to a list, and only `countVotes` still uses the
 * words. From `records.tsx` it takes types alone, which matters because that module imports
 * `VotesInput` from here.
 */
import { OutsideField } from '#core/ui/Field.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { lookOf, looksOf } from '../parts/looks.ts'
import { LookBadge } from '../parts/marks.tsx'
import type { BoardMember, BoardResolution } from './records.tsx'

export interface ResolutionVote {
  memberId: string
  /**
   * A key of `voteLooks`; a director without a vote has no entry at all.
   */
  vote: string
}

const voteLooks = looksOf({
  for: { label: 'For', hue: 'emerald' },
  against: { label: 'Against', hue: 'red' },
  abstain: { label: 'Abstained', hue: 'muted' },
})

/**
 * Null, undefined and words all become an empty list.
 */
const readVotes = (votes: unknown): ResolutionVote[] => (Array.isArray(votes) ? votes : [])

/** "4 for, 1 abstained" */
export function countVotes({ votes }: Pick<BoardResolution, 'votes'>): string {
  // Has to come first: `readVotes` would turn the words into an empty list and the count would be
  // lost.
  if (typeof votes === 'string') return votes
  // Follows the order of `voteLooks`, not of the votes: 'against', 'for' gives '1 for, 1 against'.
  // Returning `[]` for a count of 0 makes `flatMap` drop it.
  return Object.entries(voteLooks)
    .flatMap(([value, { label }]) => {
      const count = readVotes(votes).filter(({ vote }) => vote === value).length
      return count > 0 ? `${count} ${label.toLowerCase()}` : []
    })
    .join(', ')
}

interface VotesInputProps {
  members: readonly BoardMember[]
  /**
   * The votes as JSON text, empty while there are none.
   */
  value: string
  onChange: (value: string) => void
}

/** How each director voted. Observers have no vote. */
export function VotesInput({ members, value, onChange }: VotesInputProps) {
  // The empty text stops at `&&`, since `JSON.parse('')` would throw.
  const votes = readVotes(value && JSON.parse(value))
  const directors = members.filter(({ type }) => type !== 'observer')
  // Drops the member's earlier vote and appends the new one, so there is at most one each. 'None'
  // is the empty text and only drops. Votes of people not listed here are kept.
  const change = (memberId: string, vote: string) =>
    onChange(
      JSON.stringify([
        ...votes.filter((one) => one.memberId !== memberId),
        ...(vote ? [{ memberId, vote }] : []),
      ]),
    )
  return (
    <OutsideField>
      {directors.length === 0 && (
        <p className="text-muted-foreground">Add the board’s members first.</p>
      )}
      <ul className="flex flex-col gap-1.5">
        {directors.map(({ id, name }) => (
          <li key={id} className="flex flex-wrap items-center justify-between gap-2">
            <span className="min-w-0 truncate">{name}</span>
            <SegmentedControl
              label={`Vote of ${name}`}
              value={votes.find(({ memberId }) => memberId === id)?.vote ?? ''}
              onValueChange={(vote) => change(id, vote)}
              options={[
                { value: '', label: 'None' },
                ...Object.entries(voteLooks).map(([vote, { label }]) => ({ value: vote, label })),
              ]}
            />
          </li>
        ))}
      </ul>
    </OutsideField>
  )
}

interface VoteListProps {
  votes: BoardResolution['votes']
  members: readonly BoardMember[]
}

/** Each vote with its director. */
export const VoteList = ({ votes, members }: VoteListProps) => (
  <ul className="flex flex-wrap gap-x-5 gap-y-1.5">
    {readVotes(votes).map(({ memberId, vote }) => (
      <li key={memberId} className="flex items-center gap-2">
        {members.find(({ id }) => id === memberId)?.name ?? 'A former member'}
        <LookBadge look={lookOf(voteLooks, vote)} />
      </li>
    ))}
  </ul>
)
