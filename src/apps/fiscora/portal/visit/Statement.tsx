import { Download } from 'lucide-react'
import { useState } from 'react'
import { OutsideButton } from '#core/outside/OutsideButton.tsx'
import { writeDay } from '#core/ui/dayText.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { addDays, localToday } from '#lib/day.ts'
import { statementOf } from '#lib/trade/statement.ts'
import { moneyOf, type PortalAnswer } from './portalAnswer.ts'
import { moveNames, saveStatementPdf } from './takeAway.ts'

const periods = { quarter: 'Last 90 days', year: 'Last 12 months', all: 'Everything' }
type Period = keyof typeof periods
const daysIn: Record<Period, number | undefined> = { quarter: 90, year: 365, all: undefined }

/** What was billed and paid, one after the other, with the balance after each. */
export function Statement({ answer }: { answer: PortalAnswer }) {
  const [period, setPeriod] = useState<Period>('year')
  const days = daysIn[period]
  const from = days === undefined ? undefined : addDays(localToday(), -days)
  const currencies = [...new Set(answer.moves.map(({ currency }) => currency))]
  if (currencies.length === 0) {
    return (
      <p className="py-10 text-center text-base text-muted-foreground">
        Nothing was billed or paid yet
      </p>
    )
  }
  return (
    <>
      <SegmentedControl
        label="Period"
        value={period}
        onValueChange={setPeriod}
        options={(Object.keys(periods) as Period[]).map((value) => ({
          value,
          label: periods[value],
        }))}
        className="h-11"
      />
      {currencies.map((currency) => (
        <Account
          key={currency}
          answer={answer}
          currency={currency}
          from={from}
          period={periods[period]}
        />
      ))}
    </>
  )
}

interface AccountProps {
  answer: PortalAnswer
  currency: string
  from: string | undefined
  period: string
}

function Account({ answer, currency, from, period }: AccountProps) {
  const [isSaving, save] = useBusy()
  const [failure, setFailure] = useState<string>()
  const money = (amount: number) => moneyOf(answer.company)(amount, currency)
  const statement = statementOf(answer.moves, currency, { from, before: answer.before[currency] })
  const download = async () => {
    setFailure(undefined)
    await saveStatementPdf(answer, currency, period, statement).catch((cause: Error) =>
      setFailure(cause.message),
    )
  }
  return (
    <section className="flex flex-col gap-3">
      <ul className="divide-y overflow-hidden rounded-2xl border bg-card text-base">
        {statement.forward !== 0 && (
          <li className="flex justify-between gap-4 px-4 py-3 text-muted-foreground">
            <span>Brought forward</span>
            <span className="tabular-nums">{money(statement.forward)}</span>
          </li>
        )}
        {statement.rows.map((row, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two payments of a day can be alike.
          <li key={index} className="flex items-center gap-4 px-4 py-3">
            <span className="min-w-0 flex-1">
              <span className="block truncate">
                {moveNames[row.what] ?? row.what} {row.number}
              </span>
              <span className="text-muted-foreground text-sm">{writeDay(row.date)}</span>
            </span>
            <span className="text-right tabular-nums">
              <span className="block">{money(row.amount)}</span>
              <span className="text-muted-foreground text-sm">{money(row.balance)}</span>
            </span>
          </li>
        ))}
        <li className="flex justify-between gap-4 px-4 py-3 font-semibold">
          <span>Balance</span>
          <span className="tabular-nums">{money(statement.closing)}</span>
        </li>
      </ul>
      {failure && (
        <Notice tone="destructive" className="text-base">
          {failure}
        </Notice>
      )}
      <OutsideButton busy={isSaving} onClick={() => save(download)}>
        <Download aria-hidden className="size-5" />
        Download statement
      </OutsideButton>
    </section>
  )
}
