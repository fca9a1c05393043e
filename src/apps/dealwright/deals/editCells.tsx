import { type ReactNode, useState } from 'react'
import { DatePicker } from '#core/ui/DatePicker.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { type Deal, priorities } from '#lib/deals/deal.ts'
import { capitalize } from '#lib/text.ts'
import { useStageMove } from '../parts/useStageMove.ts'
import { useCrm } from '../records/crm.ts'

interface CellProps {
  deal: Deal
}

function CompanyCell({ deal }: CellProps) {
  const { updateDeal } = useCrm()
  const draft = useDraft(deal.companyName, (text) =>
    updateDeal(deal.id, { companyName: text.trim() }),
  )
  return <Input {...draft} aria-label={`Company of ${deal.title}`} className="h-7" />
}

interface FigureCellProps extends CellProps {
  field: 'value' | 'probability'
}

/** Saved on leaving, so that a half typed figure moves no row. */
function FigureCell({ deal, field }: FigureCellProps) {
  const { updateDeal } = useCrm()
  const [text, setText] = useState<string>()
  const isShare = field === 'probability'
  return (
    <NumericInput
      aria-label={`${capitalize(field)} of ${deal.title}`}
      className="h-7"
      currency={isShare ? undefined : deal.currency}
      value={text ?? String(deal[field])}
      onChange={setText}
      onLeave={() => {
        const typed = Number(text || deal[field])
        const figure = isShare ? Math.min(100, Math.round(typed)) : typed
        if (figure !== deal[field]) updateDeal(deal.id, { [field]: figure })
        setText(undefined)
      }}
    />
  )
}

function StageCell({ deal }: CellProps) {
  const { stages } = useCrm()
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
  const { updateDeal } = useCrm()
  return (
    <DatePicker
      aria-label={`Close date of ${deal.title}`}
      className="h-7"
      value={deal.expectedCloseDate || null}
      onValueChange={(day) => updateDeal(deal.id, { expectedCloseDate: day ?? '' })}
    />
  )
}

/** By column: what stands in a cell while the table is edited. */
export const editCells: Record<string, ((deal: Deal) => ReactNode) | undefined> = {
  company: (deal) => <CompanyCell deal={deal} />,
  value: (deal) => <FigureCell deal={deal} field="value" />,
  probability: (deal) => <FigureCell deal={deal} field="probability" />,
  stage: (deal) => <StageCell deal={deal} />,
  priority: (deal) => <PriorityCell deal={deal} />,
  closes: (deal) => <CloseCell deal={deal} />,
}
