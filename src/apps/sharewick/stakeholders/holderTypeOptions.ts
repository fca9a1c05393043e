import { holderType } from '#lib/equity/holders.ts'

/** The kinds of holders that forms offer. */
export const holderTypeOptions = ['founder', 'angel', 'vc', 'employee', 'advisor', 'entity'].map(
  (value) => ({
    value,
    label: holderType(value)?.label ?? value,
  }),
)

/** Roles that a holder may have beside the kind of holding. */
export const roleOptions = [
  { value: 'investor', label: 'Investor' },
  { value: 'founder', label: 'Founder' },
  { value: 'employee', label: 'Employee' },
  { value: 'advisor', label: 'Advisor' },
  { value: 'board_director', label: 'Board director' },
  { value: 'board_observer', label: 'Board observer' },
]
