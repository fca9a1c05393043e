/*
 * Spells out how a note becomes shares, as a sentence with its numbers filled in. The amounts owed
 * are shown in any case; the arithmetic follows only if the note converts and the price of the
 * round is known. It computes no conversion itself but explains the one it is given.
 */
import { useNotation } from '#core/ui/notation.ts'
import { withoutEmptyDecimals } from '#lib/money.ts'
import type {
  ConvertibleConversion,
  FundraiseConvertibleNote,
} from '../estimates/computeNoteConversions.ts'

interface ConversionMathProps {
  note: FundraiseConvertibleNote
  /**
   * Undefined for a note that doesn't convert, which then shows its amounts alone.
   */
  conversion: ConvertibleConversion | undefined
  /** What the new investors pay for a share. */
  roundPrice: number | undefined
  currency: string
}

/** What a note is worth, and the arithmetic behind its shares. */
export function ConversionMath({ note, conversion, roundPrice, currency }: ConversionMathProps) {
  const { money, price, figure, day } = useNotation()
  // For amounts, where empty decimals only take room. Prices per share go through `price` instead.
  const whole = (amount: number) => withoutEmptyDecimals(money(amount, currency))
  // The discount is a fraction: 0.2 is written as 20%, and a round price of 1.00 gives 1.00 × (1 −
  // 0.2) = 0.80.
  const { principal, interest, totalOwed, discount, issueDate } = note
  const figures = [
    ['Principal', whole(principal)],
    ['Accrued Interest', whole(interest)],
    ['Total Owed', whole(totalOwed)],
    ['Issue Date', issueDate ? day(issueDate) : '—'],
  ]
  // The share count behind the cap price is worked out backwards: a cap of 8,000,000 at a
  // conversion price of 0.80 gives 10,000,000 shares, rounded because the division may not come
  // out even. This holds only where the cap set the price, so otherwise the text just says that
  // the cap gives no lower one.
  return (
    <div className="flex flex-col gap-3">
      <dl className="grid grid-cols-2 gap-3 @2xl/view:grid-cols-4">
        {figures.map(([label, value]) => (
          <div key={label}>
            <dt className="text-muted-foreground text-xs">{label}</dt>
            <dd className="tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      {conversion && roundPrice !== undefined && (
        <p className="text-muted-foreground">
          <strong className="text-foreground">Conversion math:</strong>{' '}
          {!note.cap && 'No cap — discount-only conversion. '}
          {note.cap &&
            (conversion.method === 'cap' ? (
              <>
                {/* By the shares that the cap was agreed on, which aren't the same for each note. */}
                Cap price = {whole(note.cap)} ÷{' '}
                {figure(Math.round(note.cap / conversion.conversionPrice))} shares ={' '}
                <strong className="text-foreground">
                  {price(conversion.conversionPrice, currency)}
                </strong>
                .{' '}
              </>
            ) : (
              `The cap of ${whole(note.cap)} gives no lower price. `
            ))}
          Discount price = {price(roundPrice, currency)} × (1 − {figure(discount * 100)}%) ={' '}
          <strong className="text-foreground">
            {price(roundPrice * (1 - discount), currency)}
          </strong>
          . Converts at{' '}
          <strong className="text-success">{price(conversion.conversionPrice, currency)}</strong>{' '}
          (lower of {conversion.method}). {whole(totalOwed)} ÷{' '}
          {price(conversion.conversionPrice, currency)} ={' '}
          <strong className="text-foreground">{figure(conversion.sharesIssued)} shares</strong> (
          {figure(conversion.ownershipPct, 2)}% post-money).
        </p>
      )}
    </div>
  )
}
