/*
 * Sets deals side by side in a table with one column for each deal and one row for each property.
 * The `rows` list decides which properties appear and in what order, and each entry brings the
 * function that writes its cell. To add a property, it is enough to add an entry there.
 */
import type { ReactNode } from 'react'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { CommitteeTag, StageTag } from '../parts/marks.tsx'
import { Millions } from '../parts/money.tsx'
import type { FundDeal } from '../records/records.ts'

/**
 * The label is also the React key of its row, so no two may be alike. Our part is the check
 * divided by the valuation: 2 million of 20 million give 10 percent, and a valuation of zero gives
 * a dash instead of a division by zero. An AI score of 0 is still shown, as only a missing one
 * becomes a dash.
 */
const rows: [string, (deal: FundDeal) => ReactNode][] = [
  ['Company', ({ companyName }) => companyName],
  ['Round', ({ roundType }) => roundType],
  ['Check size', ({ checkSize }) => <Millions amount={checkSize} />],
  ['Valuation', ({ valuation }) => <Millions amount={valuation} places={0} />],
  [
    'Our part',
    ({ checkSize, valuation }) =>
      valuation ? `${writeFigure((checkSize / valuation) * 100, 1)}%` : '-',
  ],
  ['Stage', ({ stageId }) => <StageTag stageId={stageId} />],
  ['Probability', ({ probability }) => `${probability}%`],
  ['Committee', ({ icStatus }) => <CommitteeTag status={icStatus} />],
  ['AI score', ({ aiScore }) => aiScore ?? '-'],
  ['Sector', ({ sector }) => sector],
  ['Lead investor', ({ leadInvestor }) => (leadInvestor ? 'Yes' : 'No')],
  ['Thesis', ({ thesisTags }) => thesisTags.join(', ')],
  ['Memo', ({ memo }) => <span className="line-clamp-6 whitespace-pre-wrap text-xs">{memo}</span>],
]

interface CompareDealsProps {
  deals: readonly FundDeal[]
  /**
   * The dialog is open for as long as it is mounted, so the parent has to stop rendering it here.
   */
  onClose: () => void
}

/** Some deals side by side, for whoever has to choose between them. */
export const CompareDeals = ({ deals, onClose }: CompareDealsProps) => (
  <Dialog open onOpenChange={onClose} title="Compare deals" size="xl">
    <DialogBody className="overflow-x-auto">
      <table className="w-full min-w-max table-fixed">
        <thead>
          <tr>
            <td className="w-28" />
            {deals.map(({ id, title }) => (
              <th key={id} scope="col" className="w-44 px-3 pb-2 text-left font-semibold">
                {title}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(([label, write]) => (
            <tr key={label} className="border-t align-top">
              <th scope="row" className="py-2 text-left font-normal text-muted-foreground">
                {label}
              </th>
              {deals.map((deal) => (
                <td key={deal.id} className="wrap-anywhere px-3 py-2 tabular-nums">
                  {write(deal)}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </DialogBody>
  </Dialog>
)
