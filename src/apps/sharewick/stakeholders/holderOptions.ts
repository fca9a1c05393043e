import { holderType } from '#lib/equity/holders.ts'
import type { ShareClass } from '../records/shareClasses.ts'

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

/** The classes that a holder can be given. One that the holder has already stays, archived or not. */
export const shareClassOptions = (shareClasses: readonly ShareClass[], own?: string) => [
  { value: '', label: 'Unassigned' },
  ...shareClasses
    .filter((shareClass) => !shareClass.archived_at || shareClass.id === own)
    .map(({ id, name }) => ({ value: id, label: name })),
]
