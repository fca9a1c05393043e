import { ProblemList } from '#core/tables/ProblemList.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import type { BankStatement } from '#lib/banking/parseBankStatement.ts'
import { plural } from '#lib/text.ts'
import { useFinanceFormats } from '../../frame/formats.ts'

interface StatementDoubtsProps {
  statement: BankStatement
  currency: string
  /** What people say about the doubts that hold the import up. */
  accepted: boolean
  onAccept: (accepted: boolean) => void
}

/** Whether a person must look before the lines become bookings. */
export const needsConsent = ({ unread, disagreement }: BankStatement): boolean =>
  unread.length > 0 || disagreement !== undefined

/** What a bank's file leaves open: rows that aren't taken over, and balances that don't follow from its amounts. */
export function StatementDoubts({ statement, currency, accepted, onAccept }: StatementDoubtsProps) {
  const formats = useFinanceFormats()
  const { unread, leftOut, disagreement } = statement
  return (
    <>
      {disagreement && (
        <Notice tone="warning" title="The file’s own balances say something else">
          On {formats.day(disagreement.date)} it holds {formats.money(disagreement.told, currency)},
          and its amounts come to {formats.money(disagreement.counted, currency)}.{' '}
          {disagreement.reversed
            ? 'They agree with money in and out the other way round.'
            : 'Look at the columns, and at how numbers are written.'}
        </Notice>
      )}
      <ProblemList
        title={`${plural(unread.length, 'row')} that can’t be read`}
        problems={unread}
        className="shrink-0"
      />
      <ProblemList
        title={`${plural(leftOut.length, 'row')} of other money`}
        description="They aren’t imported: the money didn’t move, or not on this account."
        problems={leftOut}
        className="shrink-0"
      />
      {needsConsent(statement) && (
        <Field name="doubts" label="Before the import">
          <Checkbox
            label={
              unread.length > 0
                ? `Leave out ${unread.length === 1 ? 'the row' : 'the rows'} that can’t be read`
                : 'Import the amounts as they are'
            }
            checked={accepted}
            onCheckedChange={onAccept}
          />
        </Field>
      )}
    </>
  )
}
