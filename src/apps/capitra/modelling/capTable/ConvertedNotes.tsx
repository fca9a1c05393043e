/*
 * Plays through how SAFEs and notes would convert at a pre-money valuation and an amount of new
 * money that the user can change. Both numbers live in this component alone and go into
 * convertNotes; its result feeds the rows, the arithmetic inside them and the remarks at the end.
 * The sensitivity view gets the same two numbers and works from the equity itself.
 */
import { Info } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { withoutEmptyDecimals } from '#lib/money.ts'
import { OpenRows } from '../../parts/OpenRows.tsx'
import { hues } from '../../parts/styles.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import type { RoundEquity } from '../equity/roundEquity.ts'
import type { FundraiseConvertibleNote } from '../estimates/computeNoteConversions.ts'
import { ConversionMath } from './ConversionMath.tsx'
import { conversionInsights } from './conversionInsights.ts'
import { convertNotes } from './noteConversions.ts'
import { ValuationSensitivity } from './ValuationSensitivity.tsx'

interface ConvertedNotesProps {
  equity: RoundEquity
  /**
   * The rows come from here and not from the result, so a note that doesn't convert is still
   * listed.
   */
  notes: readonly FundraiseConvertibleNote[]
}

export function ConvertedNotes({ equity, notes }: ConvertedNotesProps) {
  const { activeRound } = useFundraiseState()
  const { currency } = equity
  // The round and the equity may be kept in different currencies, and amounts aren't converted
  // between them.
  const isSameCurrency = currency === activeRound.currency
  // Starts from the round's valuation if the currency matches and there is one; with another
  // currency, or a valuation of zero or none, it starts at 10,000,000. This is only the starting
  // value: a later change to the round doesn't replace what is in the field.
  const [preMoney, setPreMoney] = useState(
    (isSameCurrency && activeRound.preMoneyValuation) || 10_000_000,
  )
  // A target in another currency would be misread here, so the new money then starts at 0.
  const [raise, setRaise] = useState(isSameCurrency ? activeRound.targetAmount : 0)
  const write = useNotation()
  const short = (amount: number) => withoutEmptyDecimals(write.shortMoney(amount, currency))
  const percent = (value: number, places = 1) => `${write.figure(value, places)}%`
  // Worked out anew only when the equity or one of the two numbers changes. It may give nothing;
  // then there are no remarks, and each row says that the note doesn't convert.
  const result = useMemo(() => convertNotes(equity, preMoney, raise), [equity, preMoney, raise])
  const insights =
    result &&
    conversionInsights(result, {
      preMoney: short(preMoney),
      percent,
      uncapped: notes.filter(({ cap }) => !cap).map(({ holder }) => holder),
      roundName: activeRound.type || activeRound.name,
    })
  // Zero is shown as an empty field: clearing it gives Number('') = 0, and String(0 || '') turns
  // that back into an empty text, so no 0 gets in the way of typing.
  return (
    <>
      <div className="flex flex-wrap gap-4">
        <Field label="Pre-money valuation" className="w-56">
          <NumericInput
            currency={currency}
            suffix={currency}
            value={String(preMoney || '')}
            onChange={(text) => setPreMoney(Number(text))}
          />
        </Field>
        <Field label="New money" className="w-56">
          <NumericInput
            currency={currency}
            suffix={currency}
            value={String(raise || '')}
            onChange={(text) => setRaise(Number(text))}
          />
        </Field>
      </div>
      <Section title="SAFEs and notes">
        <OpenRows
          groups={[{ key: '', rows: notes }]}
          head={({ id, holder, totalOwed, cap, discount }) => {
            // Matched by the note's id, so the order of the result doesn't matter; no match means
            // no conversion.
            const converted = result?.byId.get(id)
            return (
              <span className="flex items-center gap-3 py-1">
                <span aria-hidden className="h-8 w-1 shrink-0 rounded-full bg-warning" />
                <span className="min-w-0 flex-1">
                  <span className="block truncate">{holder}</span>
                  <span className="block font-normal text-muted-foreground text-xs">
                    {short(totalOwed)} owed · {cap ? `${short(cap)} cap` : 'No cap'} ·{' '}
                    {write.figure(discount * 100)}% discount
                  </span>
                </span>
                {converted ? (
                  <>
                    <span className="text-right tabular-nums">
                      {write.figure(converted.sharesIssued)} shares
                      <span className="block font-normal text-muted-foreground text-xs">
                        {percent(converted.ownershipPct, 2)} ownership
                      </span>
                    </span>
                    <Badge tone={converted.method === 'cap' ? 'success' : 'primary'}>
                      Via {converted.method === 'cap' ? 'Cap' : 'Discount'}
                    </Badge>
                  </>
                ) : (
                  <span className="font-normal text-muted-foreground text-xs">Doesn’t convert</span>
                )}
              </span>
            )
          }}
          body={(note) => (
            <ConversionMath
              note={note}
              conversion={result?.byId.get(note.id)}
              roundPrice={result?.pricePerShare}
              currency={currency}
            />
          )}
        />
      </Section>
      <ValuationSensitivity equity={equity} preMoney={preMoney} raise={raise} />
      {insights && (
        <Section title="What stands out">
          <ul className="flex flex-col gap-2">
            {insights.map(({ hue, title, text }) => (
              <li key={title} className="flex gap-3 rounded-lg border bg-card p-3">
                <Info aria-hidden className={cn('mt-0.5 size-4 shrink-0', hues[hue].color)} />
                <p>
                  <strong className="block font-medium">{title}</strong>
                  <span className="text-muted-foreground">{text}</span>
                </p>
              </li>
            ))}
          </ul>
        </Section>
      )}
    </>
  )
}
