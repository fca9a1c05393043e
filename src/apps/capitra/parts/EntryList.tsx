import type { ComponentProps } from 'react'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import type { Entry } from '#core/registers/register.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** A list of the round in front, or of the company, with everything that can be done to its entries. */
export function EntryList<Row extends Entry>(
  props: Omit<ComponentProps<typeof RegisterView<Row>>, 'scopeId' | 'canEdit'>,
) {
  const { activeRound, scopeId, canEdit } = useFundraiseState()
  const isOfRound = props.register.records.scope === 'round_id'
  return (
    <RegisterView {...props} scopeId={isOfRound ? activeRound.id : scopeId} canEdit={canEdit} />
  )
}
