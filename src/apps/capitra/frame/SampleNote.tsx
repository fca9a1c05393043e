/*
 * Renders nothing unless the sample round is active. With a workspace it asks the desk for a round
 * dialog without a round, which means a new one; without a workspace it links to signing in, with
 * the way back in the address.
 */
import { Link } from 'react-router'
import { SampleMark } from '#core/live/SampleMark.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { useDesk } from './desk.ts'

/** Stands above the views of the sample round, with the way to one's own. */
export function SampleNote() {
  const { isSample, workspaceId } = useFundraiseState()
  const { ask } = useDesk()
  if (!isSample) return null
  return (
    <SampleMark className="mx-2">
      {workspaceId ? (
        <button type="button" className="underline" onClick={() => ask({ kind: 'round' })}>
          Set up your own round
        </button>
      ) : (
        <>
          <Link to="/auth?redirect=/capitra" className="underline">
            Sign in
          </Link>{' '}
          for your own round.
        </>
      )}
    </SampleMark>
  )
}
