import { useMemo } from 'react'
import type { Entry, Register } from '#core/registers/register.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/** A list whose entries name an investor of the round (`investorId`): its form offers them. */
export function useWithInvestors<Row extends Entry>(register: Register<Row>): Register<Row> {
  const { investors } = useFundraiseState()
  return useMemo(() => {
    const choices = investors.map(({ id, name, firm, passedOn }) => ({
      value: id,
      label: firm ? `${name}, ${firm}` : name,
      isPast: Boolean(passedOn),
    }))
    return {
      ...register,
      fields: register.fields.map((field) =>
        field.key === 'investorId' ? { ...field, choices, lost: 'Somebody who is gone' } : field,
      ),
    }
  }, [register, investors])
}
