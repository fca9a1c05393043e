/*
 * Gathers the company, tagline, round and sender from the active round, the workspace and the
 * colleagues.
 */
import { useColleagues } from '#core/talk/useColleagues.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyIn, type LetterValues } from '#lib/fundraising/letters.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** What letters are filled in with, as the server does it. */
export function useLetterValues(): LetterValues {
  const { activeRound, userId } = useFundraiseState()
  const { currentWorkspace } = useWorkspace()
  // Undefined as long as the user isn't found among the colleagues.
  const sender = useColleagues().find((one) => one.userId === userId)?.name
  const { tagline } = activeRound.details
  // A round without a type goes by its name.
  return {
    company: companyIn(activeRound.details, currentWorkspace),
    tagline,
    round: activeRound.type || activeRound.name,
    sender,
  }
}
