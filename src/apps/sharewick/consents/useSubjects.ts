import { useGrants } from '../records/grants.ts'
import { useRounds } from '../records/rounds.ts'
import { useShareClasses } from '../records/shareClasses.ts'
import { useShareholders } from '../records/shareholders.ts'

/** The records that a consent of each kind can be about. */
export function useSubjects(companyId: string): Record<string, { id: string; name: string }[]> {
  const { rounds } = useRounds(companyId)
  const { grants } = useGrants(companyId)
  const { shareClasses } = useShareClasses(companyId)
  const { shareholders } = useShareholders(companyId)
  return {
    round: rounds,
    grant: grants.map(({ id, recipient_name }) => ({ id, name: recipient_name })),
    share_class: shareClasses,
    shareholder: shareholders,
  }
}
