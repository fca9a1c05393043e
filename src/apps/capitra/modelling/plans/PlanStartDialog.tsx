/*
 * Builds a form that exists only for this dialog, prefilled with what is known of the round and
 * the company. Submitting it stores no record of its own: the values are projected into quarters,
 * and each one is added to the plan register passed in.
 */
import { CalendarRange } from 'lucide-react'
import { useMemo } from 'react'
import { formRecords } from '#core/registers/formRecords.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import type { Register } from '#core/registers/register.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import { useRoundFacts } from '../useRoundFacts.ts'
import type { plans } from './plans.ts'
import { nextQuarter, type PlanStart, projectQuarters } from './projectQuarters.ts'

interface PlanStartDialogProps {
  register: (typeof plans)['base']
  onClose: () => void
}

/** Eight quarters from a few figures, in place of typing each. */
export function PlanStartDialog({ register, onClose }: PlanStartDialogProps) {
  const { activeRound, today } = useFundraiseState()
  const { facts } = useRoundFacts()
  const { id: roundId, currency, targetAmount } = activeRound
  const { arr, burn, cash } = facts
  // Kept between renders so that the dialog gets the same register while nothing has changed. The
  // facts are taken apart into single values above, so the dependencies compare by value.
  const form = useMemo((): Register<PlanStart & { id: string }> => {
    const money = { kind: 'money' as const, currency, required: true }
    // A known 0 is prefilled as "0", and only an unknown figure leaves the field empty.
    const known = (value: number | undefined) => (value === undefined ? undefined : String(value))
    return {
      id: 'plan-start',
      noun: 'eight quarters',
      icon: CalendarRange,
      hint: '',
      records: formRecords<PlanStart & { id: string }>(async (values) => {
        // Both growth rates are optional in the form. The typed values are spread last, so they
        // replace the zeros.
        const start = { growth: 0, burnGrowth: 0, ...values } as PlanStart
        // The plan starts with the quarter after today's. Each record is awaited before the next
        // is added, so they are created in order of time.
        for (const quarter of projectQuarters(start, nextQuarter(today)))
          await register.records.add({ round_id: roundId, ...quarter } as never)
      }),
      fields: [
        { ...money, key: 'arr', label: 'Revenue of a year, now', initial: known(arr) },
        { key: 'growth', label: 'Grows a quarter by, %', kind: 'decimal', allowNegative: true },
        {
          ...money,
          key: 'burn',
          label: 'Spent a month, net',
          allowNegative: true,
          initial: known(burn),
        },
        {
          key: 'burnGrowth',
          label: 'More each quarter by, %',
          kind: 'decimal',
          allowNegative: true,
        },
        {
          ...money,
          key: 'cash',
          label: 'Cash, with the new money',
          initial: String((cash ?? 0) + targetAmount),
        },
        { key: 'headcount', label: 'Team now', kind: 'number' },
        { key: 'hires', label: 'More people a quarter', kind: 'number' },
      ],
    }
  }, [register, roundId, currency, targetAmount, arr, burn, cash, today])
  return <RegisterDialog register={form} scopeId="" onClose={onClose} />
}
