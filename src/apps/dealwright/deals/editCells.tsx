/*
 * Supplies the controls that replace plain text while the deal table is edited. DealTable looks an
 * editor up by column id and swaps it in as the cell. Company and figures are typed, so they go
 * through a draft that also reports the value seen before; stage, priority and date are picked and
 * written straight away.
 */
import type { ReactNode } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { type Deal, priorities } from '#lib/deals/deal.ts'
import { capitalize } from '#lib/text.ts'
import { useFigure } from '../parts/useFigure.ts'
import { useStageMove } from '../parts/useStageMove.ts'
import { useCrm } from '../records/crm.ts'

interface CellProps {
  deal: Deal
}

function CompanyCell({ deal }: CellProps) {
  const { updateDeal } = useCrm()
  // `seen` is passed along under the same field name, so updateDeal gets the former value beside
  // the new one. The text is trimmed, so surrounding spaces aren't stored.
  const draft = useDraft(deal.companyName, (text, seen) =>
    updateDeal(
      deal.id,
      { companyName: text.trim() },
      seen === undefined ? undefined : { companyName: seen },
    ),
  )
  return <Input {...draft} aria-label={`Company of ${deal.title}`} className="h-7" />
}

interface FigureCellProps extends CellProps {
  field: 'value' | 'probability'
}

function FigureCell({ deal, field }: FigureCellProps) {
  const { updateDeal } = useCrm()
  const isShare = field === 'probability'
  // A probability is rounded and capped: 72.6 becomes 73, and 140 becomes 100. A value is stored
  // as typed, decimals included.
  const figure = useFigure(deal[field], (typed, seen) =>
    updateDeal(
      deal.id,
      { [field]: isShare ? Math.min(100, Math.round(typed)) : typed },
      seen === undefined ? undefined : { [field]: seen },
    ),
  )
  return (
    <NumericInput
      aria-label={`${capitalize(field)} of ${deal.title}`}
      className="h-7"
      currency={isShare ? undefined : deal.currency}
      suffix={isShare ? '%' : deal.currency}
      {...figure}
    />
  )
}

function StageCell({ deal }: CellProps) {
  const { stages } = useCrm()
  // Goes through the shared stage move and not a bare updateDeal, unlike the other cells here.
  const move = useStageMove()
  return (
    <Select
      size="sm"
      aria-label={`Stage of ${deal.title}`}
      className="w-full"
      value={deal.stageId}
      onValueChange={(stageId) => move(deal, stageId)}
      options={stages.map(({ id, name }) => ({ value: id, label: name }))}
    />
  )
}

function PriorityCell({ deal }: CellProps) {
  const { updateDeal } = useCrm()
  return (
    <Select
      size="sm"
      aria-label={`Priority of ${deal.title}`}
      className="w-full"
      value={deal.priority}
      onValueChange={(priority) => updateDeal(deal.id, { priority })}
      options={priorities.map((each) => ({ value: each, label: capitalize(each) }))}
    />
  )
}

function CloseCell({ deal }: CellProps) {
  // A deal without a date holds an empty string, the picker null; both directions are translated
  // here.
  const { updateDeal } = useCrm()
  return (
    <DatePicker
      aria-label={`Close date of ${deal.title}`}
      className="h-7"
      value={deal.expectedCloseDate || null}
      onDone={(day) => updateDeal(deal.id, { expectedCloseDate: day ?? '' })}
    />
  )
}

/** By column: what stands in a cell while the table is edited. */
export const editCells: Record<string, ((deal: Deal) => ReactNode) | undefined> = {
  // Keys must match the column ids in DealTable, or the column just stays text. Each entry returns
  // an element instead of calling the cell as a function, because the cells use hooks and need to
  // be components of their own.
  company: (deal) => <CompanyCell deal={deal} />,
  value: (deal) => <FigureCell deal={deal} field="value" />,
  probability: (deal) => <FigureCell deal={deal} field="probability" />,
  stage: (deal) => <StageCell deal={deal} />,
  priority: (deal) => <PriorityCell deal={deal} />,
  closes: (deal) => <CloseCell deal={deal} />,
}
