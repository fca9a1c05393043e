import { useEffect, useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { Day } from '#lib/day.ts'
import { useConfirm } from './useConfirm.ts'

interface Question {
  title: string
  description: string
  confirmLabel: string
  destructive?: boolean
}

interface DayQuestionProps {
  label: string
  proposed: Day
  /** What to know about a day before it is chosen. */
  warn?: (day: Day) => Promise<string | undefined>
  onChoose: (day: Day) => void
}

function DayQuestion({ label, proposed, warn, onChoose }: DayQuestionProps) {
  const [day, setDay] = useState<Day | null>(proposed)
  const [warning, setWarning] = useState<string>()
  useEffect(() => {
    let isCurrent = true
    setWarning(undefined)
    if (day && warn)
      warn(day).then(
        (text) => isCurrent && setWarning(text),
        () => {},
      )
    return () => {
      isCurrent = false
    }
  }, [day, warn])
  return (
    <>
      <Field label={label}>
        <DatePicker
          value={day}
          onValueChange={(next) => {
            setDay(next)
            onChoose(next ?? proposed)
          }}
        />
      </Field>
      {warning && <Notice tone="warning">{warning}</Notice>}
    </>
  )
}

/** Gives the function that asks before something is booked, and on which day it happened; none when the user declines. */
export function useConfirmOn() {
  const confirm = useConfirm()
  return async (
    question: Question & { day: Day } & Partial<Pick<DayQuestionProps, 'label' | 'warn'>>,
  ): Promise<Day | undefined> => {
    const { day: proposed, label = 'Date', warn, description, ...rest } = question
    let day = proposed
    const agreed = await confirm({
      ...rest,
      description: (
        <div className="flex flex-col gap-4">
          <p>{description}</p>
          <DayQuestion
            label={label}
            proposed={proposed}
            warn={warn}
            onChoose={(chosen) => {
              day = chosen
            }}
          />
        </div>
      ),
    })
    return agreed ? day : undefined
  }
}

/** The day on which an entry is taken back, unless someone names another. */
export const dayToTakeBackOf = (entryId: string) =>
  tableQuery<Day>({
    key: ['fiscora-day-to-take-back', entryId],
    tables: ['ledgra_journal_entries', 'ledgra_period_locks', 'ledgra_reconciliation_reports'],
    read: () => callDatabase('ledgra_day_to_take_back', { p_entry_id: entryId }),
  })

/**
 * Gives the function that asks before something booked is taken back. It proposes the day on which that was booked, while
 * it is open. Money may have come back later, so the day can be changed.
 */
export function useTakeBack() {
  const confirm = useConfirm()
  const confirmOn = useConfirmOn()
  return async (
    question: Question,
    entryId: string | null | undefined,
  ): Promise<{ date?: Day } | undefined> => {
    if (!entryId) return (await confirm(question)) ? {} : undefined
    const date = await confirmOn({
      ...question,
      label: 'Taken back on',
      day: await queryClient.fetchQuery({ ...dayToTakeBackOf(entryId), staleTime: 0 }),
    })
    return date === undefined ? undefined : { date }
  }
}
