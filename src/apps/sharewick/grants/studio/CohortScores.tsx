import { Plus, UsersRound } from 'lucide-react'
import type { Dispatch, SetStateAction } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import type { CohortAllocation, CohortMember } from '#lib/grants/cohort.ts'
import { isOutstanding } from '#lib/grants/grant.ts'
import { nameKey, plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useGrantBook } from '../useGrantBook.ts'
import { newCohortMember } from './grantCohort.ts'
import { LiveAllocationCard } from './LiveAllocationCard.tsx'
import { MemberCard } from './MemberCard.tsx'

interface CohortScoresProps {
  members: CohortMember[]
  setMembers: Dispatch<SetStateAction<CohortMember[]>>
  allocation: CohortAllocation
}

/** Who belongs to the cohort and what each contributed, beside what it gives them. */
export function CohortScores({ members, setMembers, allocation }: CohortScoresProps) {
  const { format } = useEquity()
  const { grants } = useGrantBook()
  const known = new Set(members.map(({ name }) => nameKey(name)))
  /** One grant of each person who could still be added. */
  const missing = new Map(
    grants
      .filter((grant) => isOutstanding(grant) && !grant.termination_date)
      .filter((grant) => !known.has(nameKey(grant.recipient_name)))
      .map((grant) => [nameKey(grant.recipient_name), grant]),
  )

  const add = (...more: CohortMember[]) => setMembers((before) => [...before, ...more])
  const addOne = () => add(newCohortMember(members.at(-1)?.bandId ?? 'engineering'))
  const addMissing = () =>
    add(
      ...[...missing.values()].map((grant) =>
        newCohortMember('engineering', {
          name: grant.recipient_name,
          email: grant.recipient_email ?? '',
        }),
      ),
    )
  const change = (id: string, values: Partial<CohortMember>) =>
    setMembers((before) => before.map((each) => (each.id === id ? { ...each, ...values } : each)))

  return (
    <div className="grid grid-cols-[1fr_17rem] items-start gap-5">
      <div className="flex min-w-0 flex-col gap-3">
        {members.length === 0 && (
          <EmptyState
            icon={UsersRound}
            title="Who is in this cohort?"
            description="Score what each person contributed. The budget is split by the scores."
          />
        )}
        {members.map((member) => (
          <MemberCard
            key={member.id}
            member={member}
            onChange={(values) => change(member.id, values)}
            onRemove={() => setMembers((before) => before.filter(({ id }) => id !== member.id))}
          />
        ))}
        <div className="flex justify-center gap-2">
          <Button variant="outline" size="sm" onClick={addOne}>
            <Plus aria-hidden />
            Add person
          </Button>
          {missing.size > 0 && (
            <Button variant="ghost" size="sm" onClick={addMissing}>
              Add {plural(missing.size, 'grant holder')}
            </Button>
          )}
        </div>
      </div>
      <div className="sticky top-0">
        <LiveAllocationCard allocation={allocation} formatShares={format.formatNumber} />
      </div>
    </div>
  )
}
